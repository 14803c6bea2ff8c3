/** The speed controller for motors. */
import type { Family } from './device.mts';
import { writes } from './state.mts';

export const motor = (): Family => device => {
  // Mode, frequency pair, duty, running; then limits, times and switches as the table says.
  const state = [0, 200, 2, 45, 0, 0, 100, 1, 0, 150, 3, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 3, 1, 3, 1, 0, 1, 0, 1, 1, 0];
  state.push(9600, 1);
  const table = {
    mode: 0,
    fre: 1,
    duty: 3,
    pwm_sw: 4,
    'd-n': 5,
    'd-u': 6,
    'f-n': 7,
    'f-u': 9,
    dly: 11,
    dly_sw: 13,
    opt: 14,
    opt_sw: 16,
    pon: 17,
    wechat: 19,
    lock: 20,
    st_time: 21,
    st_sw: 22,
    sp_time: 23,
    sp_sw: 24,
    brake: 25,
    dir: 26,
    control: 27,
    brake_t: 28,
    dir_t: 29,
    '0_10v': 30,
    rate: 31,
    slaveadd: 32,
  };
  const status = () => device.say('PROWT', { param: state, ERR: 0 });
  return {
    status,
    upgraded(err) {
      device.say('ClientProducerToServer', { method: 'update', param: err || 2 });
      status();
    },
    hears: { APPWT: { find: status, ...writes(state, table, status) } },
  };
};

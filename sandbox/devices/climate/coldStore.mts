/** The controller of a cold store. */
import type { Family } from '../device.mts';
import { drift, writes } from '../state.mts';

/** A cold store: power, run state (0 waits, 2 cools, 3 defrosts), its seconds, reading, and on as the table says. */
export const coldStore = (): Family => device => {
  const state: number[] = [
    1, 2, 0, -17.2, 0, 1, -16, -20, 4, 1, -12, 8, 20, 0, 0, 0, 0, 0, 1, 0, 0, 8, 20, 1104, 107, -19,
  ];
  const status = () => device.say('PROWT', { param: state, ERR: 0 });
  device.live(state, () => {
    const reading = state[3]!;
    if (!state[0] || reading <= state[7]!) state[1] = 0;
    else if (reading >= state[6]!) state[1] = 2;
    state[3] = drift(device, reading, state[1] === 2 ? reading - 1 : 8);
    state[25] = Math.round((state[3] - 1.8) * 10) / 10;
  });
  const table = {
    poweron: 0,
    c_mode: 5,
    c_start: 6,
    c_stop: 7,
    c_man_t: 8,
    d_mode: 9,
    d_start: 10,
    d_stop: 11,
    d_man_t: 12,
    c_fix: 16,
    d_fix: 17,
    def_sw: 18,
    cy_modify: 21,
  };
  return {
    status,
    chip: { state, model: 23, numbering: 'older' },
    hears: { APPWT: { find: status, ...writes(state, table, status) } },
  };
};

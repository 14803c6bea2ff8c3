/** The meter for alternating current. */
import type { Family } from '../device.mts';
import { writes } from '../state.mts';

/** Volts, amperes, watts, power factor, hertz, energy, cost, time of use, relay, alarm, buzzer, charging, lock. */
export const acMeter = (): Family => device => {
  const state = [23012, 4150, 90400, 95, 5000, 128450, 77070, 1420500, 1, 0, 1, 0, 0];
  const status = () => device.say('PROWT', { param: state, ERR: 0 });
  device.live(state, () => {
    const amperes = state[8] ? 4 + device.random() / 2 : 0;
    state[0] = 22950 + Math.round(device.random() * 150);
    state[1] = Math.round(amperes * 1000);
    state[2] = Math.round((state[0] * amperes * state[3]!) / 100);
    state[5]! += state[8] ? 1 : 0;
  });
  return {
    status,
    hears: {
      PowerRefresh: status,
      APPWT: { find: status, ...writes(state, { relay: 8, alarm: 9, beep: 10, charge: 11, lock: 12 }, status) },
    },
  };
};

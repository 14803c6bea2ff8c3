/** The heating pad with its ten zones. */
import type { Family, Reaction } from './device.mts';
import { writes } from './state.mts';

/** `fault`: 1 to 9 for a sensor that is missing, 11 to 19 for a short circuit, 21 to 29 for one too hot. */
export const heatingPad =
  ({ fault = 0 } = {}): Family =>
  device => {
    /** Temperature, power, set temperature, sleep, lock, two unused, timer (1 starts, 2 stops), its hours and minutes. */
    const state = [31, 1, 42, 0, 0, 6, 0, 0, 0, 0, ...Array.from({ length: 10 }, () => 31), fault];
    let ends = 0;
    const status = () => {
      const minutes = Math.ceil(Math.max(0, ends - Date.now()) / 60_000);
      if (state[7] && !minutes) state.splice(1, 1, state[7] === 1 ? 1 : 0);
      if (!minutes) state[7] = 0;
      state.splice(8, 2, Math.floor(minutes / 60), minutes % 60);
      device.say('PROWT', { param: state, ERR: 0 });
    };
    const timer =
      (kind: number): Reaction =>
      ({ param }) => {
        ends = Date.now() + Number(param) * 3_600_000;
        state[7] = Number(param) ? kind : 0;
        status();
      };
    device.live(state, () => {
      const target = state[1] ? state[2]! : 22;
      for (let zone = 10; zone < 20; zone++)
        if (device.random() < 0.4) state[zone]! += Math.sign(target - state[zone]!);
      state[0] = Math.round(state.slice(10, 20).reduce((sum, zone) => sum + zone) / 10);
    });
    return {
      status,
      hears: {
        APPWT: {
          find: status,
          ...writes(state, { switch: 1, s_temp: 2, sleep: 3, lock: 4 }, status),
          t_on: timer(1),
          t_off: timer(2),
        },
      },
    };
  };

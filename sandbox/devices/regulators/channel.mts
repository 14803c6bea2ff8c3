/** One regulated value: all of a single regulator, and each channel of a multi-channel controller. */
import type { Device } from '../device.mts';
import { drift } from '../state.mts';

export const places = {
  relay: 0,
  oprate: 1,
  e_stop: 2,
  mode: 5,
  stemp: 6,
  btemp: 7,
  fix: 8,
  sw_dly: 9,
  delay: 10,
  sw_otp: 11,
  otp: 12,
  sw_ltp: 13,
  ltp: 14,
  beep: 16,
  lock: 17,
  alaoff: 18,
  stop: 18,
  poweron: 21,
  insh_sw: 22,
  insh_time: 23,
};

/** One regulated value. The array begins with relay, mode (0 automatic, 1 manual, 2 smart), power, reading, unit. */
export function channel(device: Device, start: Record<number, unknown> = {}) {
  const state: unknown[] = [0, 0, 1, 21.6, 'C', 0, 20, 24, 0, 0, 5, 0, 60, 0, 2, 0, 1, 0, 0, 0, 0, 2, 0, 10];
  Object.assign(state, start);
  const settle = () => {
    const [reading, first, second] = [3, 6, 7].map(place => Number(state[place])) as [number, number, number];
    const humidity = state[4] === '%';
    const way = Number(state[5]) ? -1 : 1;
    // Places 6 and 7 hold where it starts and stops, or the set value and how far the reading may leave it.
    const [on, off] = Number(state[19]) % 2 ? [first - second * way, first] : [first, second];
    if (state[1] === 0 && (reading - on) * way <= 0) state[0] = 1;
    if (state[1] === 0 && (reading - off) * way >= 0) state[0] = 0;
    if (state[15] !== 1) {
      const high = state[11] && reading >= Number(state[12]);
      const low = state[13] && reading <= Number(state[14]);
      state[15] = high ? (humidity ? 4 : 2) : low ? (humidity ? 5 : 3) : 0;
    }
    if (!state[2] || (state[18] && state[15])) state[0] = 0;
    state[20] = (humidity ? 4 : 0) + (way < 0 ? 2 : 0) + Number(state[0]);
    return state[0] ? off + 12 * way : on - 6 * way;
  };
  settle();
  const live = () => {
    state[3] = drift(device, Number(state[3]), settle());
    settle();
  };
  return { state, settle, live };
}

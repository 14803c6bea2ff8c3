/** The heating pad with its ten zones. */
import { deadline } from '../parts/deadline.mts';
import type { Family, Reaction } from '../device.mts';
import { between, checkedWrites, onOff, taken, upTo, type Write } from '../parts/ranges.mts';

const settings: Record<string, Write> = {
  switch: [1, onOff],
  s_temp: [2, between(27, 80)],
  sleep: [3, onOff],
  lock: [4, onOff],
};
const [STARTS, STOPS] = [1, 2];

/** `fault`: 1 to 9 for a sensor that is missing, 11 to 19 for a short circuit, 21 to 29 for one too hot. */
export const heatingPad =
  ({ fault = 0 } = {}): Family =>
  device => {
    /** Temperature, power, set temperature, sleep, lock, two unused, timer, its hours and minutes, the zones. */
    const state = [31, 1, 42, 0, 0, 6, 0, 0, 0, 0, 29, 30, 32, 33, 31, 34, 32, 31, 28, 30, fault];
    const status = () => device.say('PROWT', { param: state, ERR: 0 });

    let minutes = 0;
    const nextMinute = deadline(device, () => {
      if (minutes === 1) state[1] = Number(state[7] === STARTS);
      countDown(state[7]!, minutes - 1);
    });
    function countDown(kind: number, left: number) {
      minutes = left;
      state.splice(7, 3, left && kind, Math.floor(left / 60), left % 60);
      if (left) nextMinute.set(60_000);
      else nextMinute.clear();
      status();
    }
    const timer =
      (kind: number): Reaction =>
      ({ param }) => {
        const [hours] = taken(param, upTo(12)) ?? [];
        if (hours === undefined) status();
        else countDown(kind, hours * 60);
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
        APPWT: { find: status, ...checkedWrites(state, settings, status), t_on: timer(STARTS), t_off: timer(STOPS) },
      },
      controls: {
        state(places: Record<number, number>) {
          Object.assign(state, places);
          status();
        },
      },
    };
  };

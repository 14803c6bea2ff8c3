/** The heating pad with its ten zones. */
import type { Family, Reaction } from '../device.mts';
import { plain } from '../state.mts';
import { flag, whole, type Setting } from './controller.mts';

const settings: Record<string, Setting> = {
  switch: [1, flag],
  s_temp: [2, whole(27, 80)],
  sleep: [3, flag],
  lock: [4, flag],
};
const [STARTS, STOPS] = [1, 2];

/** `fault`: 1 to 9 for a sensor that is missing, 11 to 19 for a short circuit, 21 to 29 for one too hot. */
export const heatingPad =
  ({ fault = 0 } = {}): Family =>
  device => {
    const { world } = device;
    /** Temperature, power, set temperature, sleep, lock, two unused, timer, its hours and minutes, the zones. */
    const state = [31, 1, 42, 0, 0, 6, 0, 0, 0, 0, 29, 30, 32, 33, 31, 34, 32, 31, 28, 30, fault];
    const status = () => device.say('PROWT', { param: state, ERR: 0 });
    let callOff = () => {};

    const countDown = (minutes: number) => {
      callOff();
      state.splice(8, 2, Math.floor(minutes / 60), minutes % 60);
      if (!minutes) state[7] = 0;
      else
        callOff = world.at(world.now() + 60_000, () => {
          if (minutes === 1) state[1] = Number(state[7] === STARTS);
          countDown(minutes - 1);
          status();
        });
    };
    const timer =
      (kind: number): Reaction =>
      ({ param }) => {
        if (whole(0, 12)(plain(param))) {
          state[7] = kind;
          countDown(Number(param) * 60);
        }
        status();
      };
    const writes = Object.entries(settings).map(([method, [place, takes]]): [string, Reaction] => [
      method,
      ({ param }) => {
        if (takes(plain(param))) state[place] = Number(plain(param));
        status();
      },
    ]);

    device.live(state, () => {
      const target = state[1] ? state[2]! : 22;
      for (let zone = 10; zone < 20; zone++)
        if (device.random() < 0.4) state[zone]! += Math.sign(target - state[zone]!);
      state[0] = Math.round(state.slice(10, 20).reduce((sum, zone) => sum + zone) / 10);
    });
    return {
      status,
      hears: { APPWT: { find: status, ...Object.fromEntries(writes), t_on: timer(STARTS), t_off: timer(STOPS) } },
      controls: {
        state(places: Record<number, number>) {
          Object.assign(state, places);
          status();
        },
      },
    };
  };

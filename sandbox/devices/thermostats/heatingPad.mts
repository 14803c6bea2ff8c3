/** The heating pad with its ten zones. */
import { deadline } from '../parts/deadline.mts';
import type { BehaviourFactory, CommandHandler } from '../device.mts';
import { between, createWriteHandlers, onOff, parseNumbers, upTo, type WriteRule } from '../parts/ranges.mts';

const settings: Record<string, WriteRule> = {
  switch: [1, onOff],
  s_temp: [2, between(27, 80)],
  sleep: [3, onOff],
  lock: [4, onOff],
};
const [STARTS, STOPS] = [1, 2];

/** `fault`: 1 to 9 for a sensor that is missing, 11 to 19 for a short circuit, 21 to 29 for one too hot. */
export const createHeatingPad =
  ({ fault = 0 } = {}): BehaviourFactory =>
  device => {
    /** Temperature, power, set temperature, sleep, lock, two unused, timer, its hours and minutes, the zones. */
    const state = [31, 1, 42, 0, 0, 6, 0, 0, 0, 0, 29, 30, 32, 33, 31, 34, 32, 31, 28, 30, fault];
    const reportStatus = () => device.sendReport('PROWT', { param: state, ERR: 0 });

    let minutesLeft = 0;
    const minuteTimer = deadline(device, () => {
      if (minutesLeft === 1) state[1] = Number(state[7] === STARTS);
      setTimer(state[7]!, minutesLeft - 1);
    });
    function setTimer(kind: number, minutes: number) {
      minutesLeft = minutes;
      state.splice(7, 3, minutes && kind, Math.floor(minutes / 60), minutes % 60);
      if (minutes) minuteTimer.set(60_000);
      else minuteTimer.clear();
      reportStatus();
    }
    const createTimerHandler =
      (kind: number): CommandHandler =>
      ({ param }) => {
        const [hours] = parseNumbers(param, upTo(12)) ?? [];
        if (hours === undefined) reportStatus();
        else setTimer(kind, hours * 60);
      };

    device.simulate(state, () => {
      const target = state[1] ? state[2]! : 22;
      for (let zone = 10; zone < 20; zone++)
        if (device.random() < 0.4) state[zone]! += Math.sign(target - state[zone]!);
      state[0] = Math.round(state.slice(10, 20).reduce((sum, zone) => sum + zone) / 10);
    });
    return {
      reportStatus,
      handlers: {
        APPWT: {
          find: reportStatus,
          ...createWriteHandlers(state, settings, reportStatus),
          t_on: createTimerHandler(STARTS),
          t_off: createTimerHandler(STOPS),
        },
      },
      controls: {
        state(places: Record<number, number>) {
          Object.assign(state, places);
          reportStatus();
        },
      },
    };
  };

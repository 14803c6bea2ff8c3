/** A simulated heating pad with ten zones. */
import { createCountdown } from '../parts/countdown.mts';
import type { BehaviourFactory, CommandHandler } from '../device.mts';
import {
  numberBetween,
  createWriteHandlers,
  onOff,
  parseNumbers,
  integerUpTo,
  type WriteRule,
} from '../parts/ranges.mts';

const settings: Record<string, WriteRule> = {
  switch: [1, onOff],
  s_temp: [2, numberBetween(27, 80)],
  sleep: [3, onOff],
  lock: [4, onOff],
};
const [SWITCH_ON, SWITCH_OFF] = [1, 2];

/** `fault` is 1 to 9 for a missing sensor, 11 to 19 for a short-circuited one, and 21 to 29 for one that is too hot. */
export const createHeatingPad =
  ({ fault = 0 } = {}): BehaviourFactory =>
  device => {
    /**
     * Temperature, power, set point, sleep mode, key lock, two unused values, timer, its hours and minutes, the
     * temperatures of the ten zones, fault.
     */
    const state = [31, 1, 42, 0, 0, 6, 0, 0, 0, 0, 29, 30, 32, 33, 31, 34, 32, 31, 28, 30, fault];
    const reportStatus = () => device.sendReport('PROWT', { param: state, ERR: 0 });

    let minutesLeft = 0;
    const minuteTimer = createCountdown(device, () => {
      if (minutesLeft === 1) state[1] = Number(state[7] === SWITCH_ON);
      setTimer(state[7]!, minutesLeft - 1);
    });
    function setTimer(action: number, minutes: number) {
      minutesLeft = minutes;
      state.splice(7, 3, minutes && action, Math.floor(minutes / 60), minutes % 60);
      if (minutes) minuteTimer.start(60_000);
      else minuteTimer.stop();
      reportStatus();
    }
    const createTimerHandler =
      (action: number): CommandHandler =>
      ({ param }) => {
        const [hours] = parseNumbers(param, integerUpTo(12)) ?? [];
        if (hours === undefined) reportStatus();
        else setTimer(action, hours * 60);
      };

    device.updateRegularly(state, () => {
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
          t_on: createTimerHandler(SWITCH_ON),
          t_off: createTimerHandler(SWITCH_OFF),
        },
      },
      controls: {
        state(changedValues: Record<number, number>) {
          Object.assign(state, changedValues);
          reportStatus();
        },
      },
    };
  };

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

/** Positions in the status array. */
const positions = {
  reading: 0,
  power: 1,
  setPoint: 2,
  sleepMode: 3,
  keyLock: 4,
  timerAction: 7,
  timerHours: 8,
  timerMinutes: 9,
  firstZone: 10,
  fault: 20,
};
const ZONE_COUNT = 10;

const settings: Record<string, WriteRule> = {
  switch: [positions.power, onOff],
  s_temp: [positions.setPoint, numberBetween(27, 80)],
  sleep: [positions.sleepMode, onOff],
  lock: [positions.keyLock, onOff],
};
/** The values of `timerAction`: what happens when the timer ends. The value is 0 if the timer isn't running. */
const [SWITCH_ON, SWITCH_OFF] = [1, 2];

/**
 * `fault` is the initial fault code: 1 to 9 for a missing sensor, 11 to 19 for a short-circuited sensor, and 21 to 29
 * for a sensor that is too hot.
 */
export const createHeatingPad =
  ({ fault = 0 } = {}): BehaviourFactory =>
  device => {
    const state = [31, 1, 42, 0, 0, 6, 0, 0, 0, 0, 29, 30, 32, 33, 31, 34, 32, 31, 28, 30, fault];
    const reportStatus = () => device.sendReport('PROWT', { param: state, ERR: 0 });

    let minutesLeft = 0;
    const minuteTimer = createCountdown(device, () => {
      const action = state[positions.timerAction]!;
      if (minutesLeft === 1) state[positions.power] = Number(action === SWITCH_ON);
      setTimer(action, minutesLeft - 1);
    });
    /**
     * Starts the timer that switches the pad on or off, and reports the status. If `minutes` is 0, cancels the timer.
     */
    function setTimer(action: number, minutes: number) {
      minutesLeft = minutes;
      state[positions.timerAction] = minutes ? action : 0;
      state[positions.timerHours] = Math.floor(minutes / 60);
      state[positions.timerMinutes] = minutes % 60;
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
      const target = state[positions.power] ? state[positions.setPoint]! : 22;
      let sum = 0;
      for (let i = 0; i < ZONE_COUNT; i++) {
        const position = positions.firstZone + i;
        if (device.random() < 0.4) state[position]! += Math.sign(target - state[position]!);
        sum += state[position]!;
      }
      state[positions.reading] = Math.round(sum / ZONE_COUNT);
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
        /** Sets values in the status array, by position. */
        state(changedValues: Record<number, number>) {
          Object.assign(state, changedValues);
          reportStatus();
        },
      },
    };
  };

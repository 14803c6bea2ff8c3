/** A supply as a charger: it stops at a full battery, starts at an empty one, and can follow a solar cell. */
import type { Device, CommandHandler } from '../device.mts';
import { positions, isBig, areWhole } from './registers.mts';

const batteryStates = { unwatched: 0, waiting: 1, charging: 2, full: 3 };

export function createCharger(device: Device, state: number[]) {
  /** The cut-off current and its switch, the threshold voltage and its switch. */
  const batteryRecord = [isBig(state) ? 10 : 100, 0, 1100, 0];
  /** The ratio in hundredths, and its switch. */
  const mpptRecord = [80, 0];
  let isFull = false;

  const createRecordHandlers = (method: string, values: number[]): Record<string, CommandHandler> => ({
    [`R${method}`]: () => device.reply({ method, param: values }),
    [`W${method}`]({ param }) {
      if (areWhole(param) && param.length === values.length) Object.assign(values, param);
      device.reply({ method, param: values });
    },
  });

  return {
    handlers: { ...createRecordHandlers('bat', batteryRecord), ...createRecordHandlers('mppt', mpptRecord) },
    setTracking: (isOn: boolean) => void (mpptRecord[1] = Number(isOn)),
    isTracking: () => mpptRecord[1] === 1,
    /** Switches the output by what was measured last. */
    switchOutput() {
      const [cutOff, stopsWhenFull, startVoltage, startsWhenEmpty] = batteryRecord as [number, number, number, number];
      if (state[positions.output]) {
        isFull = stopsWhenFull === 1 && state[positions.amperes]! < cutOff;
        if (isFull) state[positions.output] = 0;
      } else if (
        startsWhenEmpty === 1 &&
        state[positions.volts]! < startVoltage &&
        !state[positions.PROTECT] &&
        !state[positions.standby]
      ) {
        state[positions.output] = 1;
      }
      const isWatched = stopsWhenFull === 1 || startsWhenEmpty === 1;
      state[positions.battery] =
        batteryStates[!isWatched ? 'unwatched' : state[positions.output] ? 'charging' : isFull ? 'full' : 'waiting'];
    },
  };
}

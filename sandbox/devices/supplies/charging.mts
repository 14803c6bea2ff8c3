/**
 * Battery charging and MPPT (for solar cells). The supply can switch off when the battery is full, and switch on when
 * it is empty.
 */
import type { Device, CommandHandler } from '../device.mts';
import { positions, isBigModel, areIntegers } from './registers.mts';

const batteryStates = { unwatched: 0, waiting: 1, charging: 2, full: 3 };

export function createCharger(device: Device, state: number[]) {
  /**
   * The current below which the battery is full, whether the supply then switches off, the voltage below which the
   * battery is empty, and whether the supply then switches on.
   */
  const batterySettings = [isBigModel(state) ? 10 : 100, 0, 1100, 0];
  /** The MPPT ratio in percent, and whether MPPT is on. */
  const mpptSettings = [80, 0];
  let isFull = false;

  const createSettingsHandlers = (method: string, values: number[]): Record<string, CommandHandler> => ({
    [`R${method}`]: () => device.reply({ method, param: values }),
    [`W${method}`]({ param }) {
      if (areIntegers(param) && param.length === values.length) Object.assign(values, param);
      device.reply({ method, param: values });
    },
  });

  return {
    handlers: { ...createSettingsHandlers('bat', batterySettings), ...createSettingsHandlers('mppt', mpptSettings) },
    setMpptEnabled: (isOn: boolean) => void (mpptSettings[1] = Number(isOn)),
    isMpptEnabled: () => mpptSettings[1] === 1,
    /** Switches the output on or off, depending on the last readings. */
    updateOutput() {
      const [cutOff, stopsWhenFull, startVoltage, startsWhenEmpty] = batterySettings as [
        number,
        number,
        number,
        number,
      ];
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

/**
 * Battery charging, and maximum power point tracking (MPPT) for solar cells. The supply can switch its output off when
 * the battery is full, and on when the battery is empty.
 */
import type { Device, CommandHandler } from '../device.mts';
import { positions, isBigModel, areIntegers } from './registers.mts';

const batteryStates = { unwatched: 0, waiting: 1, charging: 2, full: 3 };

/**
 * The battery is full when the current falls below `cutOffCurrent`, and empty when the voltage falls below
 * `startVoltage`. Both have the same units as the registers "I-SET" and "V-SET".
 */
type BatterySettings = [cutOffCurrent: number, stopsWhenFull: number, startVoltage: number, startsWhenEmpty: number];

/** `state` is the status array of the power supply. */
export function createCharger(device: Device, state: number[]) {
  const batterySettings: BatterySettings = [isBigModel(state) ? 10 : 100, 0, 1100, 0];
  /** The MPPT ratio in percent, and whether MPPT is on. */
  const mpptSettings = [80, 0];
  const MPPT_SWITCH = 1;
  /** Whether the output was switched off because the battery was full. */
  let isFull = false;

  /** Creates the command that reads a list of settings ("Rbat"), and the command that changes it ("Wbat"). */
  const createSettingsHandlers = (method: string, values: number[]): Record<string, CommandHandler> => ({
    [`R${method}`]: () => device.reply({ method, param: values }),
    [`W${method}`]({ param }) {
      if (areIntegers(param) && param.length === values.length) Object.assign(values, param);
      device.reply({ method, param: values });
    },
  });

  return {
    handlers: { ...createSettingsHandlers('bat', batterySettings), ...createSettingsHandlers('mppt', mpptSettings) },
    setMpptEnabled(isOn: boolean) {
      mpptSettings[MPPT_SWITCH] = Number(isOn);
    },
    isMpptEnabled: () => mpptSettings[MPPT_SWITCH] === 1,
    /** Switches the output on or off, depending on the last readings, and updates the state of the battery. */
    updateOutput() {
      const [cutOffCurrent, stopsWhenFull, startVoltage, startsWhenEmpty] = batterySettings;
      if (state[positions.output]) {
        isFull = stopsWhenFull === 1 && state[positions.amperes]! < cutOffCurrent;
        if (isFull) state[positions.output] = 0;
      } else {
        const isEmpty = startsWhenEmpty === 1 && state[positions.volts]! < startVoltage;
        const canStart = !state[positions.PROTECT] && !state[positions.standby];
        if (isEmpty && canStart) state[positions.output] = 1;
      }
      const isBatteryWatched = stopsWhenFull === 1 || startsWhenEmpty === 1;
      if (!isBatteryWatched) state[positions.battery] = batteryStates.unwatched;
      else if (state[positions.output]) state[positions.battery] = batteryStates.charging;
      else state[positions.battery] = isFull ? batteryStates.full : batteryStates.waiting;
    },
  };
}

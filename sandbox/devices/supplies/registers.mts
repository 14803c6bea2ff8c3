/** The registers of a power supply, and the alarms that switch its output off. */

/**
 * The positions of the registers that the app can set. Each command has the name of the register that it sets. The
 * names of limits begin with "S-": if a reading exceeds its limit, the output switches off.
 */
export const settablePositions = {
  /** The voltage that the user has set, in hundredths of a volt. */
  'V-SET': 12,
  /** The current that the user has set, in mA. In big models, all currents are in hundredths of an ampere. */
  'I-SET': 13,
  LOCK: 14,
  /** The code of the alarm that has switched the output off. `findAlarmCode` lists the codes. */
  PROTECT: 15,
  /** 0 for off, 1 for on, 2 if the supply has no buzzer. */
  BUZZER: 18,
  /** The minutes until the display turns off. */
  SLEEP: 19,
  /** The backlight of the display. */
  'B-LED': 20,
  /** The lowest input voltage, in hundredths of a volt. */
  'S-LVP': 22,
  /** The highest output voltage, in hundredths of a volt. */
  'S-OVP': 23,
  /** The highest output current, in the unit of "I-SET". */
  'S-OCP': 24,
  /** The highest output power, in tenths of a watt. In big models, in watts. */
  'S-OPP': 25,
  /** The hours of the longest running time. */
  'S-OHP_H': 26,
  /** The minutes of the longest running time. */
  'S-OHP_M': 27,
  /** The highest charge, in mAh. In big models, in hundredths of an Ah. */
  'S-OAH': 28,
  /** The highest energy, in hundredths of a Wh. In big models, in tenths of a Wh. */
  'S-OWH': 29,
  /** The highest temperature inside the supply, in degrees. */
  'S-OTP': 30,
  /** Not a limit: whether the output is on after the supply was switched on. */
  'S-INI': 31,
  /** The highest temperature of the external probe, in degrees. */
  'S-ETP': 36,
} as const;

/** The positions of all registers in the status array. Temperatures are in tenths of a degree. */
export const positions = {
  /** The output voltage, in hundredths of a volt. */
  volts: 0,
  /** The output current, in the unit of "I-SET". */
  amperes: 1,
  /** The output power, in hundredths of a watt. In big models, in tenths of a watt. */
  watts: 2,
  /** The input voltage, in hundredths of a volt. */
  input: 3,
  /** The charge since the user last cleared it, in mAh. */
  ampereHours: 4,
  /** The energy since the user last cleared it, in mWh. */
  wattHours: 5,
  /** The hours of the running time, without the minutes and seconds. */
  hours: 6,
  minutes: 7,
  seconds: 8,
  /** The temperature inside the supply. */
  inside: 9,
  /** The temperature of the external probe. */
  probe: 10,
  mode: 11,
  output: 16,
  fahrenheit: 17,
  /** The number of the data group that was applied last. */
  group: 21,
  model: 32,
  firmware: 33,
  standby: 34,
  BaudRate: 38,
  SlaveAdd: 39,
  /** The state of a battery at the output. `charging.mts` lists the values. */
  battery: 40,
  ...settablePositions,
} as const;

export type Register = keyof typeof positions;

/** The value of `probe` if no probe is connected. */
export const NO_PROBE = 8888;

/**
 * Returns whether the power supply is a big model. Big models report the current and the power with one decimal less.
 */
export const isBigModel = (state: Record<number, number>) => state[positions.model]! >= 24577;

export const isInteger = (value: unknown): value is number => Number.isInteger(value);

export const areIntegers = (value: unknown): value is number[] => Array.isArray(value) && value.every(isInteger);

/** Returns the code of the first alarm, or 0 if there is none. A limit of 0 means "no limit". */
export function findAlarmCode(state: number[]) {
  const getValue = (name: Register) => state[positions[name]]!;
  // In big models, the limits of the charge and the energy have one decimal less. The readings don't.
  const stepFactor = isBigModel(state) ? 10 : 1;
  const isOver = (value: number, limit: number) => limit > 0 && value > limit;
  const seconds = getValue('hours') * 3600 + getValue('minutes') * 60 + getValue('seconds');
  const maxSeconds = getValue('S-OHP_H') * 3600 + getValue('S-OHP_M') * 60;
  const alarms: [code: number, isActive: boolean][] = [
    [1, isOver(getValue('volts'), getValue('S-OVP'))],
    [2, isOver(getValue('amperes'), getValue('S-OCP'))],
    [3, isOver(getValue('watts'), getValue('S-OPP') * 10)],
    [4, getValue('input') < getValue('S-LVP')],
    [5, isOver(getValue('ampereHours'), getValue('S-OAH') * stepFactor)],
    [6, isOver(seconds, maxSeconds)],
    [7, isOver(getValue('inside'), getValue('S-OTP') * 10)],
    [9, isOver(getValue('wattHours'), getValue('S-OWH') * 10 * stepFactor)],
    [12, getValue('probe') !== NO_PROBE && isOver(getValue('probe'), getValue('S-ETP') * 10)],
  ];
  const [code = 0] = alarms.find(([, isActive]) => isActive) ?? [];
  return code;
}

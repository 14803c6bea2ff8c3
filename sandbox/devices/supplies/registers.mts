/** The registers of a power supply, and the alarms that switch its output off. */

/** The positions of the registers that the app can set. Each command has the name of the register that it sets. */
export const settablePositions = {
  'V-SET': 12,
  'I-SET': 13,
  LOCK: 14,
  PROTECT: 15,
  BUZZER: 18,
  SLEEP: 19,
  'B-LED': 20,
  'S-LVP': 22,
  'S-OVP': 23,
  'S-OCP': 24,
  'S-OPP': 25,
  'S-OHP_H': 26,
  'S-OHP_M': 27,
  'S-OAH': 28,
  'S-OWH': 29,
  'S-OTP': 30,
  'S-INI': 31,
  'S-ETP': 36,
} as const;

/** The positions of all registers in the status array. */
export const positions = {
  volts: 0,
  amperes: 1,
  watts: 2,
  input: 3,
  ampereHours: 4,
  wattHours: 5,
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
  group: 21,
  model: 32,
  firmware: 33,
  standby: 34,
  BaudRate: 38,
  SlaveAdd: 39,
  battery: 40,
  ...settablePositions,
} as const;

export type Register = keyof typeof positions;

/** The value of `probe` if no probe is connected. */
export const NO_PROBE = 8888;

/** Big models report current and power with one decimal less. */
export const isBigModel = (state: Record<number, number>) => state[positions.model]! >= 24577;

export const isInteger = (value: unknown): value is number => Number.isInteger(value);

export const areIntegers = (value: unknown): value is number[] => Array.isArray(value) && value.every(isInteger);

/** Returns the code of the first alarm, or 0 if there is none. A limit of 0 means "no limit". */
export function findAlarmCode(state: number[]) {
  const getValue = (name: Register) => state[positions[name]]!;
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

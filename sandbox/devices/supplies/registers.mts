/** What the places of a supply's array mean, and which of their values make it switch off. */

/** Registers that a command of the same name sets. */
export const settable = {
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
  inside: 9,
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
  ...settable,
} as const;

export type Register = keyof typeof positions;

export const NO_PROBE = 8888;

/** From this product code on, amperes and watts come in coarser steps. */
export const isBig = (state: Record<number, number>) => state[positions.model]! >= 24577;

export const isWhole = (value: unknown): value is number => Number.isInteger(value);

export const areWhole = (value: unknown): value is number[] => Array.isArray(value) && value.every(isWhole);

/** The alarm code of the first limit that is passed, or 0. A limit of 0 is none. */
export function findAlarm(state: number[]) {
  const valueOf = (name: Register) => state[positions[name]]!;
  const stepFactor = isBig(state) ? 10 : 1;
  const isOver = (value: number, limit: number) => limit > 0 && value > limit;
  const alarms: [code: number, is: boolean][] = [
    [1, isOver(valueOf('volts'), valueOf('S-OVP'))],
    [2, isOver(valueOf('amperes'), valueOf('S-OCP'))],
    [3, isOver(valueOf('watts'), valueOf('S-OPP') * 10)],
    [4, valueOf('input') < valueOf('S-LVP')],
    [5, isOver(valueOf('ampereHours'), valueOf('S-OAH') * stepFactor)],
    [
      6,
      isOver(
        valueOf('hours') * 3600 + valueOf('minutes') * 60 + valueOf('seconds'),
        valueOf('S-OHP_H') * 3600 + valueOf('S-OHP_M') * 60,
      ),
    ],
    [7, isOver(valueOf('inside'), valueOf('S-OTP') * 10)],
    [9, isOver(valueOf('wattHours'), valueOf('S-OWH') * 10 * stepFactor)],
    [12, valueOf('probe') !== NO_PROBE && isOver(valueOf('probe'), valueOf('S-ETP') * 10)],
  ];
  return alarms.find(([, is]) => is)?.[0] ?? 0;
}

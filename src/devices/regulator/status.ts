/** One regulated value as a record with names, and its two readers. A number that is missing is NaN. */
import type { Report } from '../../shell/links/report';
import { asOptionalText } from '../../shell/backEnd/records';
import { numberOf } from '../kit/readings/numberOf';
import { AiListType, type Count, parseCount } from '../kit/readings/counts';
import { statusPositions } from '../kit/readings/statusPositions';
import { numericText, itemAt, isCode, textOf } from '../kit/readings/readings';

export const automatic = 0;
export const manual = 1;
export const smart = 2;

/** The numbers that a single regulator's `tm_return` and a channel of `front` have in common. */
interface StatusNumbers {
  /** 1 on. */
  output: number;
  mode: number;
  /** 0 off. */
  power: number;
  /** 0 heats or humidifies. */
  direction: number;
  /** Start and stop in the kinds 0 and 2; set value and hysteresis in the kinds 1 and 3. */
  first: number;
  second: number;
  kind: number;
  delayOn: number;
  delay: number;
  /** 0 none. */
  fault: number;
  work: number;
  /** When power returns: 0 off, 1 on, 2 as before. */
  powerOn: number;
  /** 0 latching. */
  inching: number;
  /** In tenths of a second. */
  keepTime: number;
}

export interface Loop {
  name: string;
  cycles: string;
}

interface Program extends Loop {
  start: string;
  stop: string;
  /** Its time stands still. */
  isPaused: boolean;
  /** Between two cycles. */
  isWaiting: boolean;
}

export interface RegulatorStatus extends StatusNumbers {
  /** With the decimals that it came with. */
  reading: string | undefined;
  /** "C", "F" or "%". */
  unit: string | undefined;
  program: Program | undefined;
  /** Its button offers to go on. */
  resumes: boolean;
  programSeconds: number;
  loop: Loop | undefined;
  loopSeconds: number;
}

export type ListName = 'sequences' | 'curves' | 'intervals' | 'timers' | 'loops';
/** How full the device's stores are. */
export type Counts = Partial<Record<ListName | 'actions', Count>>;

// prettier-ignore
const numberNames: readonly (keyof StatusNumbers)[] = [
  'output', 'mode', 'power', 'direction', 'first', 'second', 'kind', 'delayOn', 'delay', 'fault', 'work', 'powerOn',
  'inching', 'keepTime',
];
const parseNumbers = (param: unknown, positions: StatusNumbers) =>
  Object.fromEntries(numberNames.map(name => [name, numberOf(itemAt(param, positions[name]))])) as Record<
    keyof StatusNumbers,
    number
  >;

const textOrDashes = (value: unknown) => textOf(value) ?? '--';
const isRunning = (record: unknown) => Array.isArray(record) && record.length > 0;
const propertyOf = (record: unknown, name: string): unknown =>
  typeof record === 'object' && record !== null ? (record as Report)[name] : undefined;

function parseRunning(ai: unknown, lop: unknown, resumes: boolean) {
  const program: Program = {
    name: asOptionalText(itemAt(ai, 1)) ?? '--',
    cycles: textOrDashes(itemAt(ai, 3)),
    start: textOrDashes(itemAt(ai, 4)),
    stop: textOrDashes(itemAt(ai, 5)),
    isPaused: isCode(itemAt(ai, 6), 1),
    isWaiting: isCode(itemAt(ai, 8), 2) || isCode(itemAt(ai, 8), 4),
  };
  return {
    program: isRunning(ai) ? program : undefined,
    resumes,
    programSeconds: numberOf(itemAt(ai, 2)),
    loop: isRunning(lop)
      ? { name: asOptionalText(itemAt(lop, 0)) ?? '--', cycles: textOrDashes(itemAt(lop, 2)) }
      : undefined,
    loopSeconds: numberOf(itemAt(lop, 1)),
  };
}

const regulatorPositions = statusPositions.regulator;

/** Of `tm_return`. Here only the number 1 turns the pause button, though its text stops the time too. */
export const parseRegulatorStatus = ({ param, ai, lop }: Report): RegulatorStatus => ({
  ...parseNumbers(param, regulatorPositions),
  reading: numericText(itemAt(param, regulatorPositions.reading)),
  unit: textOf(itemAt(param, regulatorPositions.unit)),
  ...parseRunning(ai, lop, itemAt(ai, 6) === 1),
});

/** What `tm_return` has beyond a channel of `front`. */
export const parseAlarms = (param: unknown) => ({
  offset: numberOf(itemAt(param, regulatorPositions.offset)),
  highOn: numberOf(itemAt(param, regulatorPositions.highOn)),
  high: numberOf(itemAt(param, regulatorPositions.high)),
  lowOn: numberOf(itemAt(param, regulatorPositions.lowOn)),
  low: numberOf(itemAt(param, regulatorPositions.low)),
  /** The output stops in an alarm. */
  shutdown: numberOf(itemAt(param, regulatorPositions.shutdown)),
});
/** Of `rAiTotal`: all six, or nothing. */
export function parseRegulatorCounts(param: unknown): Counts | undefined {
  const counts: Counts = {
    sequences: parseCount(param, AiListType.sequences),
    curves: parseCount(param, AiListType.scans),
    intervals: parseCount(param, AiListType.intervals),
    actions: parseCount(param, AiListType.actions),
    timers: parseCount(param, AiListType.timers),
    loops: parseCount(param, AiListType.loopTimers),
  };
  return Object.values(counts).every(Boolean) ? counts : undefined;
}

/** Of one channel in the answer to `front`. */
export function parseChannel(channel: unknown): { status: RegulatorStatus; counts: Counts } {
  const [ai, lop] = ['ai', 'lop'].map(name => propertyOf(itemAt(channel, statusPositions.channel.programs), name));
  const parseMemberCount = (member: unknown, n: 0 | 1 | 2) => parseCount(itemAt(member, 0), n);
  return {
    status: {
      ...parseNumbers(channel, statusPositions.channel),
      reading: numericText(itemAt(channel, statusPositions.channel.reading)),
      unit: textOf(itemAt(channel, statusPositions.channel.unit)),
      ...parseRunning(itemAt(ai, 1), itemAt(lop, 1), isCode(itemAt(itemAt(ai, 1), 6), 1)),
    },
    counts: {
      sequences: parseMemberCount(ai, 0),
      curves: parseMemberCount(ai, 1),
      intervals: parseMemberCount(ai, 2),
      timers: parseMemberCount(lop, 0),
      loops: parseMemberCount(lop, 1),
    },
  };
}

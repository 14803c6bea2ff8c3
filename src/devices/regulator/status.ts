/** One regulated value as a record with names, and its two readers. A number that is missing is NaN. */
import type { Report } from '../../shell/links/report';
import { numberOf } from '../kit/readings/numberOf';
import { AiListType, type Count, countOf } from '../kit/readings/counts';
import { asTold, at, fullTextOf, is, textOf } from '../kit/readings/readings';

export const automatic = 0;
export const manual = 1;
export const smart = 2;

/** Where a value stands in a single regulator's `tm_return`, and in a channel of `front`. */
const places = {
  /** 1 on. */
  output: [0, 2],
  mode: [1, 3],
  /** 0 off. */
  power: [2, 7],
  /** 0 heats or humidifies. */
  direction: [5, 6],
  /** Start and stop in the kinds 0 and 2; set value and hysteresis in the kinds 1 and 3. */
  first: [6, 4],
  second: [7, 5],
  kind: [19, 10],
  delayOn: [9, 13],
  delay: [10, 14],
  /** 0 none. */
  fault: [15, 8],
  work: [20, 11],
  /** When power returns: 0 off, 1 on, 2 as before. */
  powerOn: [21, 15],
  /** 0 latching. */
  inching: [22, 16],
  /** In tenths of a second. */
  keepTime: [23, 17],
} as const;

type Numbers = Record<keyof typeof places, number>;

export interface Loop {
  name: string;
  cycles: string;
}

interface Program extends Loop {
  start: string;
  stop: string;
  /** Its time stands still. */
  isPaused: boolean;
  /** Its button offers to go on. */
  resumes: boolean;
  /** Between two cycles. */
  waits: boolean;
}

export interface RegulatorStatus extends Numbers {
  /** With the decimals that it came with. */
  reading: string | undefined;
  /** "C", "F" or "%". */
  unit: string | undefined;
  program: Program | undefined;
  programSeconds: number;
  loop: Loop | undefined;
  loopSeconds: number;
}

export type ListName = 'sequences' | 'curves' | 'intervals' | 'timers' | 'loops';
/** How full the device's stores are. */
export type Counts = Partial<Record<ListName | 'actions', Count>>;

const numbersOf = (param: unknown, column: 0 | 1) =>
  Object.fromEntries(Object.entries(places).map(([name, row]) => [name, numberOf(at(param, row[column]))])) as Numbers;

const shown = (value: unknown) => textOf(value) ?? '--';
const runs = (record: unknown) => Array.isArray(record) && record.length > 0;
const memberOf = (record: unknown, name: string): unknown =>
  typeof record === 'object' && record !== null ? (record as Report)[name] : undefined;

function runningOf(ai: unknown, lop: unknown, resumes: boolean) {
  const program: Program = {
    name: fullTextOf(at(ai, 1)) ?? '--',
    cycles: shown(at(ai, 3)),
    start: shown(at(ai, 4)),
    stop: shown(at(ai, 5)),
    isPaused: is(at(ai, 6), 1),
    resumes,
    waits: is(at(ai, 8), 2) || is(at(ai, 8), 4),
  };
  return {
    program: runs(ai) ? program : undefined,
    programSeconds: numberOf(at(ai, 2)),
    loop: runs(lop) ? { name: fullTextOf(at(lop, 0)) ?? '--', cycles: shown(at(lop, 2)) } : undefined,
    loopSeconds: numberOf(at(lop, 1)),
  };
}

/** Of `tm_return`. Here only the number 1 turns the pause button, though its text stops the time too. */
export const singleStatusOf = ({ param, ai, lop }: Report): RegulatorStatus => ({
  ...numbersOf(param, 0),
  reading: asTold(at(param, 3)),
  unit: textOf(at(param, 4)),
  ...runningOf(ai, lop, at(ai, 6) === 1),
});

/** What `tm_return` has beyond a channel of `front`. */
export const alarmsOf = (param: unknown) => ({
  offset: numberOf(at(param, 8)),
  highOn: numberOf(at(param, 11)),
  high: numberOf(at(param, 12)),
  lowOn: numberOf(at(param, 13)),
  low: numberOf(at(param, 14)),
  /** The output stops in an alarm. */
  shutdown: numberOf(at(param, 18)),
});
/** Of `rAiTotal`: all six, or nothing. */
export function singleCountsOf(param: unknown): Counts | undefined {
  const counts: Counts = {
    sequences: countOf(param, AiListType.sequences),
    curves: countOf(param, AiListType.scans),
    intervals: countOf(param, AiListType.intervals),
    actions: countOf(param, AiListType.actions),
    timers: countOf(param, AiListType.timers),
    loops: countOf(param, AiListType.loopTimers),
  };
  return Object.values(counts).every(Boolean) ? counts : undefined;
}

/** Of one `ChannelStatusArray` of `front`. */
export function channelOf(channel: unknown): { status: RegulatorStatus; counts: Counts } {
  const [ai, lop] = ['ai', 'lop'].map(name => memberOf(at(channel, 18), name));
  const count = (member: unknown, n: 0 | 1 | 2) => countOf(at(member, 0), n);
  return {
    status: {
      ...numbersOf(channel, 1),
      reading: asTold(at(channel, 0)),
      unit: textOf(at(channel, 1)),
      ...runningOf(at(ai, 1), at(lop, 1), is(at(at(ai, 1), 6), 1)),
    },
    counts: {
      sequences: count(ai, 0),
      curves: count(ai, 1),
      intervals: count(ai, 2),
      timers: count(lop, 0),
      loops: count(lop, 1),
    },
  };
}

export const unitSignOf = (unit: string | undefined): string => (unit === 'C' ? '℃' : unit === 'F' ? '℉' : '%');

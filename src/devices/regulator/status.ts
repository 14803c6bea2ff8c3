/** One regulated value as a record with names, and its two readers. A number that is missing is NaN. */
import type { Report } from '../../shell/links/report';
import { maybeText } from '../../shell/backEnd/records';
import { numberOf } from '../kit/readings/numberOf';
import { AiListType, type Count, countOf } from '../kit/readings/counts';
import { places } from '../kit/readings/places';
import { asTold, at, is, textOf } from '../kit/readings/readings';

export const automatic = 0;
export const manual = 1;
export const smart = 2;

/** The numbers that a single regulator's `tm_return` and a channel of `front` have in common. */
interface Numbers {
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
  waits: boolean;
}

export interface RegulatorStatus extends Numbers {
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
const numbers: readonly (keyof Numbers)[] = [
  'output', 'mode', 'power', 'direction', 'first', 'second', 'kind', 'delayOn', 'delay', 'fault', 'work', 'powerOn',
  'inching', 'keepTime',
];
const numbersOf = (param: unknown, place: Numbers) =>
  Object.fromEntries(numbers.map(name => [name, numberOf(at(param, place[name]))])) as Record<keyof Numbers, number>;

const shown = (value: unknown) => textOf(value) ?? '--';
const runs = (record: unknown) => Array.isArray(record) && record.length > 0;
const memberOf = (record: unknown, name: string): unknown =>
  typeof record === 'object' && record !== null ? (record as Report)[name] : undefined;

function runningOf(ai: unknown, lop: unknown, resumes: boolean) {
  const program: Program = {
    name: maybeText(at(ai, 1)) ?? '--',
    cycles: shown(at(ai, 3)),
    start: shown(at(ai, 4)),
    stop: shown(at(ai, 5)),
    isPaused: is(at(ai, 6), 1),
    waits: is(at(ai, 8), 2) || is(at(ai, 8), 4),
  };
  return {
    program: runs(ai) ? program : undefined,
    resumes,
    programSeconds: numberOf(at(ai, 2)),
    loop: runs(lop) ? { name: maybeText(at(lop, 0)) ?? '--', cycles: shown(at(lop, 2)) } : undefined,
    loopSeconds: numberOf(at(lop, 1)),
  };
}

const single = places.regulator;

/** Of `tm_return`. Here only the number 1 turns the pause button, though its text stops the time too. */
export const singleStatusOf = ({ param, ai, lop }: Report): RegulatorStatus => ({
  ...numbersOf(param, single),
  reading: asTold(at(param, single.reading)),
  unit: textOf(at(param, single.unit)),
  ...runningOf(ai, lop, at(ai, 6) === 1),
});

/** What `tm_return` has beyond a channel of `front`. */
export const alarmsOf = (param: unknown) => ({
  offset: numberOf(at(param, single.offset)),
  highOn: numberOf(at(param, single.highOn)),
  high: numberOf(at(param, single.high)),
  lowOn: numberOf(at(param, single.lowOn)),
  low: numberOf(at(param, single.low)),
  /** The output stops in an alarm. */
  shutdown: numberOf(at(param, single.shutdown)),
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

/** Of one channel in the answer to `front`. */
export function channelOf(channel: unknown): { status: RegulatorStatus; counts: Counts } {
  const [ai, lop] = ['ai', 'lop'].map(name => memberOf(at(channel, places.channel.programs), name));
  const count = (member: unknown, n: 0 | 1 | 2) => countOf(at(member, 0), n);
  return {
    status: {
      ...numbersOf(channel, places.channel),
      reading: asTold(at(channel, places.channel.reading)),
      unit: textOf(at(channel, places.channel.unit)),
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

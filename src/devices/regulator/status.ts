/** Parses the status of a regulator, or of a channel of a multi-channel controller. Missing numbers become `NaN`. */
import type { Report } from '../../shell/links/report';
import { asOptionalText } from '../../shell/backEnd/records';
import { parseNumber } from '../kit/readings/parseNumber';
import { AiListType, type EntryCount, parseEntryCount } from '../kit/readings/entryCounts';
import { statusPositions } from '../kit/readings/statusPositions';
import { parseNumericText, itemAt, equalsCode, parseShortText } from '../kit/readings/readings';

/** The operating modes, as a device reports them. */
export const automaticMode = 0;
export const manualMode = 1;
export const smartMode = 2;

/** The directions of the regulation, as a device reports them. */
export const heatingOrHumidifying = 0;
export const coolingOrDehumidifying = 1;

/** The numbers that regulators and channels both report. The names are those in `statusPositions`. */
interface StatusNumbers {
  /** The relay: 1 is on. */
  output: number;
  /** `automaticMode`, `manualMode` or `smartMode`. */
  mode: number;
  /** 0 if the regulator is switched off. */
  power: number;
  /** `heatingOrHumidifying` or `coolingOrDehumidifying`. */
  direction: number;
  /** The start value or the set point, depending on `thresholdKind`. */
  firstThreshold: number;
  /** The stop value or the hysteresis, depending on `thresholdKind`. */
  secondThreshold: number;
  /** 0 and 2 stand for start and stop values, 1 and 3 for a set point and a hysteresis. */
  thresholdKind: number;
  /** The switching delay: 1 is on. */
  delayOn: number;
  /** The length of the switching delay, in seconds. */
  delay: number;
  /** The fault code. 0 if there is no fault. */
  fault: number;
  /** The code of a `WorkState`. */
  workState: number;
  /** The power-on state: 0 for off, 1 for on, 2 for the state before the power failure. */
  powerOnState: number;
  /** 1 for inching, 0 for latching. */
  inching: number;
  /** How long the relay stays on when inching, in tenths of a second. */
  holdTime: number;
}

/** A loop that the device is running. Missing texts are "--". */
export interface Loop {
  name: string;
  cycles: string;
}

/** A program that the device is running. */
interface Program extends Loop {
  /** The start value. */
  start: string;
  /** The stop value. */
  stop: string;
  isPaused: boolean;
  /** Whether the program is waiting for its next cycle. */
  isWaiting: boolean;
}

export interface RegulatorStatus extends StatusNumbers {
  /** The temperature or humidity, with the same decimals as in the report. */
  reading: string | undefined;
  /** "C", "F" or "%". */
  unit: string | undefined;
  /** The running program. `undefined` if there is none. */
  program: Program | undefined;
  /** Whether the pause button of the program says "continue". */
  offersResume: boolean;
  /** The remaining time of the program. */
  programSeconds: number;
  /** The running loop. `undefined` if there is none. */
  loop: Loop | undefined;
  /** The remaining time of the loop. */
  loopSeconds: number;
}

/** The lists of programs, timers and loops that a device stores. */
export type ListName = 'sequences' | 'curves' | 'intervals' | 'timers' | 'loops';
/** The number of entries in each list. `actions` are the steps that all programs share. */
export type ListCounts = Partial<Record<ListName | 'actions', EntryCount>>;

// prettier-ignore
const numberNames: readonly (keyof StatusNumbers)[] = [
  'output', 'mode', 'power', 'direction', 'firstThreshold', 'secondThreshold', 'thresholdKind', 'delayOn', 'delay',
  'fault', 'workState', 'powerOnState', 'inching', 'holdTime',
];
const parseStatusNumbers = (param: unknown, positions: StatusNumbers) =>
  Object.fromEntries(numberNames.map(name => [name, parseNumber(itemAt(param, positions[name]))])) as Record<
    keyof StatusNumbers,
    number
  >;

const toTextOrDashes = (value: unknown) => parseShortText(value) ?? '--';
const isRunning = (record: unknown) => Array.isArray(record) && record.length > 0;
const getProperty = (record: unknown, name: string): unknown =>
  typeof record === 'object' && record !== null ? (record as Report)[name] : undefined;

/** The positions in the record of the running program, `ai`. */
const programPositions = { name: 1, seconds: 2, cycles: 3, start: 4, stop: 5, isPaused: 6, phase: 8 };
/** The positions in the record of the running loop, `lop`. */
const loopPositions = { name: 0, seconds: 1, cycles: 2 };

/** Parses the records of the running program and of the running loop. The records are empty if nothing is running. */
function parseProgramAndLoop(ai: unknown, lop: unknown, offersResume: boolean) {
  const phase = itemAt(ai, programPositions.phase);
  const program: Program = {
    name: asOptionalText(itemAt(ai, programPositions.name)) ?? '--',
    cycles: toTextOrDashes(itemAt(ai, programPositions.cycles)),
    start: toTextOrDashes(itemAt(ai, programPositions.start)),
    stop: toTextOrDashes(itemAt(ai, programPositions.stop)),
    isPaused: equalsCode(itemAt(ai, programPositions.isPaused), 1),
    isWaiting: equalsCode(phase, 2) || equalsCode(phase, 4),
  };
  const loop: Loop = {
    name: asOptionalText(itemAt(lop, loopPositions.name)) ?? '--',
    cycles: toTextOrDashes(itemAt(lop, loopPositions.cycles)),
  };
  return {
    program: isRunning(ai) ? program : undefined,
    offersResume,
    programSeconds: parseNumber(itemAt(ai, programPositions.seconds)),
    loop: isRunning(lop) ? loop : undefined,
    loopSeconds: parseNumber(itemAt(lop, loopPositions.seconds)),
  };
}

const regulatorPositions = statusPositions.regulator;

/**
 * Parses a `tm_return` report. A paused program is reported with the number 1 or the string "1". Both stop the
 * countdown, but only the number changes the pause button.
 */
export const parseRegulatorStatus = ({ param, ai, lop }: Report): RegulatorStatus => ({
  ...parseStatusNumbers(param, regulatorPositions),
  reading: parseNumericText(itemAt(param, regulatorPositions.reading)),
  unit: parseShortText(itemAt(param, regulatorPositions.unit)),
  ...parseProgramAndLoop(ai, lop, itemAt(ai, programPositions.isPaused) === 1),
});

/** Parses the values of a `tm_return` report that channels don't have: the alarms and the calibration offset. */
export const parseAlarms = (param: unknown) => ({
  offset: parseNumber(itemAt(param, regulatorPositions.offset)),
  highOn: parseNumber(itemAt(param, regulatorPositions.highOn)),
  high: parseNumber(itemAt(param, regulatorPositions.high)),
  lowOn: parseNumber(itemAt(param, regulatorPositions.lowOn)),
  low: parseNumber(itemAt(param, regulatorPositions.low)),
  /** 1 if an alarm switches off the output. */
  shutdown: parseNumber(itemAt(param, regulatorPositions.shutdown)),
});

/** Parses the reply to the query `rAiTotal`. `undefined` if one of the six counts is missing. */
export function parseRegulatorCounts(param: unknown): ListCounts | undefined {
  const counts: ListCounts = {
    sequences: parseEntryCount(param, AiListType.sequences),
    curves: parseEntryCount(param, AiListType.scans),
    intervals: parseEntryCount(param, AiListType.intervals),
    actions: parseEntryCount(param, AiListType.actions),
    timers: parseEntryCount(param, AiListType.timers),
    loops: parseEntryCount(param, AiListType.loopTimers),
  };
  return Object.values(counts).every(Boolean) ? counts : undefined;
}

/** Parses one channel of a `front` report, which a multi-channel controller sends. */
export function parseChannel(channel: unknown): { status: RegulatorStatus; counts: ListCounts } {
  const programsAndLoops = itemAt(channel, statusPositions.channel.programs);
  const ai = getProperty(programsAndLoops, 'ai');
  const programCounts = itemAt(ai, 0);
  const runningProgram = itemAt(ai, 1);
  const lop = getProperty(programsAndLoops, 'lop');
  const timerAndLoopCounts = itemAt(lop, 0);
  const runningLoop = itemAt(lop, 1);
  const isPaused = equalsCode(itemAt(runningProgram, programPositions.isPaused), 1);
  return {
    status: {
      ...parseStatusNumbers(channel, statusPositions.channel),
      reading: parseNumericText(itemAt(channel, statusPositions.channel.reading)),
      unit: parseShortText(itemAt(channel, statusPositions.channel.unit)),
      ...parseProgramAndLoop(runningProgram, runningLoop, isPaused),
    },
    counts: {
      sequences: parseEntryCount(programCounts, AiListType.sequences),
      curves: parseEntryCount(programCounts, AiListType.scans),
      intervals: parseEntryCount(programCounts, AiListType.intervals),
      timers: parseEntryCount(timerAndLoopCounts, 0),
      loops: parseEntryCount(timerAndLoopCounts, 1),
    },
  };
}

/** The kinds of programs that devices store: the fields of their records, and the steps that they consist of. */
import { roundToTenth } from '../parts/ranges.mts';

/**
 * A program's number and type, whether it is enabled, its weekdays, and then the fields of its kind. A row of the
 * action table only has its number and type before these fields.
 */
export type StoredProgram = [id: number, type: number, ...rest: unknown[]];

/**
 * A step of a running program. Its values are the voltage and the current of a power supply, the start and the stop
 * threshold of a regulator, or whether the relay is on (loop timers).
 */
export interface Step {
  seconds: number;
  /** `undefined` in the pause between two runs, and in an interval that keeps the device's own values. */
  values?: number[];
  isPause?: true;
}

export interface ProgramKind {
  /** The method of the command that stores a program. */
  writeMethod: string;
  maxCount: number;
  /** One letter for each field: "n" for a number, "t" for a text, "c" for the segments of a curve. */
  fieldTypes: string;
  /** The positions of the start time, the name, the number of runs, and the pause between two runs. */
  positions?: { time: number; name?: number; runs?: number; pause?: number };
  /** Returns the steps of one run. `actions` is the action table. Without this, the program has no steps. */
  createSteps?: (record: number[], actions: StoredProgram[]) => Iterable<Step>;
}

/** The types of programs. */
export const [SEQUENCES, SCANS, INTERVALS, ACTIONS, TIMERS, LOOPS] = [0, 1, 2, 3, 4, 5];

const DAY = 86_400;
const repeatableProgramPositions = { name: 4, time: 5, runs: 6, pause: 7 };

export function getSecondOfDay(unixSeconds: number) {
  const date = new Date(unixSeconds * 1000);
  return date.getHours() * 3600 + date.getMinutes() * 60 + date.getSeconds();
}

/** Runs through a range of rows in the action table. */
const sequence: ProgramKind = {
  writeMethod: 'wListScan',
  maxCount: 10,
  fieldTypes: 'nnnntnnnnn',
  positions: repeatableProgramPositions,
  // Rows are counted from 1. A 0 stands for the first or the last row.
  createSteps: ({ 8: first, 9: last }, actions) =>
    (actions as number[][])
      .slice(Math.max(first! - 1, 0), last || undefined)
      .map(row => ({ values: row.slice(2, 4), seconds: row[4]! })),
};

/** Changes the voltage or the current step by step, while the other value is fixed. */
const scan: ProgramKind = {
  writeMethod: 'wVAScan',
  maxCount: 10,
  fieldTypes: 'nnnntnnnnnnnnn',
  positions: repeatableProgramPositions,
  *createSteps({ 8: isCurrentScan, 9: from, 10: to, 11: stepSize, 12: seconds, 13: fixedValue }) {
    let value = from!;
    for (;;) {
      yield { values: isCurrentScan ? [fixedValue!, value] : [value, fixedValue!], seconds: seconds! };
      if (value === to || stepSize! <= 0) return;
      const difference = to! - value;
      value += Math.sign(difference) * Math.min(stepSize!, Math.abs(difference));
    }
  },
};

/**
 * Changes the target value of a regulator over time. Each segment consists of a period, the change after each period,
 * and the duration of the segment. Times are in seconds.
 */
const curve: ProgramKind = {
  writeMethod: 'wCurveScan',
  maxCount: 10,
  fieldTypes: 'nnnntnnnnnnnnc',
  positions: repeatableProgramPositions,
  *createSteps({ 8: isCooling, 9: first, 10: hysteresis, 13: segments }) {
    const startDifference = isCooling ? hysteresis! : -hysteresis!;
    let target = first!;
    for (const [period, change, duration] of segments as unknown as [number, number, number][]) {
      let secondsLeft = duration;
      while (secondsLeft > 0) {
        const seconds = period > 0 ? Math.min(period, secondsLeft) : secondsLeft;
        yield { values: [roundToTenth(target + startDifference), target], seconds };
        secondsLeft -= seconds;
        target = roundToTenth(target + change);
      }
    }
  },
};

/** Runs from one time of day to another. */
const interval: ProgramKind = {
  writeMethod: 'wTRange',
  maxCount: 20,
  fieldTypes: 'nnnnnnnnn',
  positions: { time: 4 },
  createSteps({ 4: from, 5: to, 6: hasPresets, 7: first, 8: second }) {
    // If the end is before the start, it is on the next day.
    const seconds = (getSecondOfDay(to!) - getSecondOfDay(from!) + DAY) % DAY;
    return seconds ? [{ seconds, values: hasPresets ? [first!, second!] : undefined }] : [];
  },
};

/** A row in the action table. */
const action: ProgramKind = { writeMethod: 'wListAction', maxCount: 20, fieldTypes: 'nnnnn' };

/** Switches the relay of a regulator at a time of day. */
const timer: ProgramKind = { writeMethod: 'wTimeCtl', maxCount: 20, fieldTypes: 'nnnnnn', positions: { time: 4 } };

/** Loop timer: switches the relay of a regulator on and off in turns. */
const loop: ProgramKind = {
  writeMethod: 'wTimeCircle',
  maxCount: 20,
  fieldTypes: 'nnnntnnnnnn',
  positions: { name: 4, time: 5, runs: 6 },
  createSteps: record => [7, 9].map(position => ({ values: [record[position]!], seconds: record[position + 1]! })),
};

/** By program type. */
export const supplyProgramKinds = [sequence, scan, interval, action];
export const regulatorProgramKinds = [sequence, curve, interval, action, timer, loop];

const isSegment = (row: unknown) => Array.isArray(row) && row.length === 3 && row.every(Number.isFinite);
const fieldChecks: Record<string, (field: unknown) => boolean> = {
  n: Number.isFinite,
  t: field => typeof field === 'string',
  c: field => Array.isArray(field) && field.length >= 1 && field.length <= 5 && field.every(isSegment),
};

export const isValidRecord = ({ fieldTypes }: ProgramKind, record: unknown[]) =>
  record.length === fieldTypes.length && record.every((field, i) => fieldChecks[fieldTypes[i]!]!(field));

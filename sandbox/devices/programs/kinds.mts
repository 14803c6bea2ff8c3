/** The kinds of programs that devices store: the fields of their records, and the steps that they consist of. */
import { roundToTenth } from '../parts/ranges.mts';

/**
 * A program as the device stores it. The first four values are the program's number, its type, whether it is enabled,
 * and its weekdays. The meaning of the further values depends on the type.
 *
 * The rows of the action table are stored in the same way, but without the third and the fourth value. The action table
 * contains the steps for sequences.
 */
export type StoredProgram = [id: number, type: number, ...rest: unknown[]];
/** The positions of some values in every program. In `weekdays`, bit 0 is Sunday. */
export const recordPositions = { enabled: 2, weekdays: 3 } as const;

/**
 * A step of a running program. For a power supply, `values` contains the voltage and the current. For a regulator, it
 * contains the start and the stop threshold. For a loop timer, it only contains whether the relay is on.
 */
export interface Step {
  seconds: number;
  /** `undefined` in the pause between two runs, and in an interval that doesn't change the device's settings. */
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
  /** Returns the steps of one run. `actions` is the action table. A kind without `createSteps` has no steps. */
  createSteps?: (record: number[], actions: StoredProgram[]) => Iterable<Step>;
}

/** The types of programs. */
export const [SEQUENCES, SCANS, INTERVALS, ACTIONS, TIMERS, LOOPS] = [0, 1, 2, 3, 4, 5] as const;

const DAY = 86_400;
const repeatableProgramPositions = { name: 4, time: 5, runs: 6, pause: 7 };

/** Returns the number of seconds since midnight. */
export function getSecondOfDay(unixSeconds: number) {
  const date = new Date(unixSeconds * 1000);
  return date.getHours() * 3600 + date.getMinutes() * 60 + date.getSeconds();
}

/** A sequence: runs the steps in a range of rows of the action table. */
const sequence: ProgramKind = {
  writeMethod: 'wListScan',
  maxCount: 10,
  fieldTypes: 'nnnntnnnnn',
  positions: repeatableProgramPositions,
  // Row numbers start at 1. If `firstRow` is 0, the range begins at the first row. If `lastRow` is 0, the range ends at
  // the last row.
  createSteps({ 8: firstRow, 9: lastRow }, actions) {
    const startIndex = Math.max(firstRow! - 1, 0);
    const endIndex = lastRow || actions.length;
    return actions.slice(startIndex, endIndex).map(row => {
      const [, , firstValue, secondValue, seconds] = row as [number, number, number, number, number];
      return { values: [firstValue, secondValue], seconds };
    });
  },
};

/**
 * A scan: changes either the voltage or the current step by step, and keeps the other value constant. The last step can
 * be smaller, so that the scan ends exactly at `to`.
 */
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
 * A curve: changes the target value of a regulator over time. Each segment of the curve consists of a period, the
 * change after each period, and the duration of the segment. Times are in seconds.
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

/** An interval: runs from one time of day to another. */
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

/** A timer: switches the relay of a regulator at a time of day. */
const timer: ProgramKind = { writeMethod: 'wTimeCtl', maxCount: 20, fieldTypes: 'nnnnnn', positions: { time: 4 } };

/** A loop timer: repeatedly switches the relay of a regulator on and off. */
const loop: ProgramKind = {
  writeMethod: 'wTimeCircle',
  maxCount: 20,
  fieldTypes: 'nnnntnnnnnn',
  positions: { name: 4, time: 5, runs: 6 },
  createSteps: ({ 7: firstState, 8: firstSeconds, 9: secondState, 10: secondSeconds }) => [
    { values: [firstState!], seconds: firstSeconds! },
    { values: [secondState!], seconds: secondSeconds! },
  ],
};

/** The kinds of programs that power supplies and regulators can store. In both lists, the index is the program type. */
export const supplyProgramKinds = [sequence, scan, interval, action];
export const regulatorProgramKinds = [sequence, curve, interval, action, timer, loop];

const isSegment = (row: unknown) => Array.isArray(row) && row.length === 3 && row.every(Number.isFinite);
/** Functions that return whether a field is valid, by the letter in `fieldTypes`. */
const fieldChecks: Record<string, (field: unknown) => boolean> = {
  n: Number.isFinite,
  t: field => typeof field === 'string',
  c: field => Array.isArray(field) && field.length >= 1 && field.length <= 5 && field.every(isSegment),
};

export const isValidRecord = ({ fieldTypes }: ProgramKind, record: unknown[]) =>
  record.length === fieldTypes.length && record.every((field, i) => fieldChecks[fieldTypes[i]!]!(field));

/** The kinds of program that a device stores: how a record of each is laid out, and the steps that it makes of it. */
import { roundToTenth } from '../parts/ranges.mts';

/** Number, list type, enabled and weekdays, then the kind's own slots. An action row has only the first two. */
export type StoredProgram = [id: number, type: number, ...rest: unknown[]];

/** Two values that are held for a while: volts and amperes, where to start and to stop regulating, or only on or off. */
export interface Step {
  seconds: number;
  /** None in the pause between two runs, and in an interval without presets. */
  values?: number[];
  isPause?: true;
}

export interface ProgramKind {
  /** The method that stores a record. */
  writeMethod: string;
  maxCount: number;
  /** One letter for each slot: a number, a text, or a curve's segments. */
  slots: string;
  /** The slots of its start time, of its name, of the number of its runs and of the pause between them. */
  positions?: { time: number; name?: number; runs?: number; pause?: number };
  /** One run. */
  createSteps?: (record: number[], actions: StoredProgram[]) => Iterable<Step>;
}

export const [SEQUENCES, SCANS, INTERVALS, ACTIONS, TIMERS, LOOPS] = [0, 1, 2, 3, 4, 5];

const DAY = 86_400;
const repeatedPositions = { name: 4, time: 5, runs: 6, pause: 7 };

export function secondOfDay(unixSeconds: number) {
  const date = new Date(unixSeconds * 1000);
  return date.getHours() * 3600 + date.getMinutes() * 60 + date.getSeconds();
}

const sequence: ProgramKind = {
  writeMethod: 'wListScan',
  maxCount: 10,
  slots: 'nnnntnnnnn',
  positions: repeatedPositions,
  // Rows count from 1, so a 0 leaves that end of the range open.
  createSteps: ({ 8: first, 9: last }, actions) =>
    (actions as number[][])
      .slice(Math.max(first! - 1, 0), last || undefined)
      .map(row => ({ values: row.slice(2, 4), seconds: row[4]! })),
};

const scan: ProgramKind = {
  writeMethod: 'wVAScan',
  maxCount: 10,
  slots: 'nnnntnnnnnnnnn',
  positions: repeatedPositions,
  *createSteps({ 8: ofCurrent, 9: from, 10: to, 11: stepSize, 12: seconds, 13: heldValue }) {
    for (let value = from!; ; value += Math.sign(to! - value) * Math.min(stepSize!, Math.abs(to! - value))) {
      yield { values: ofCurrent ? [heldValue!, value] : [value, heldValue!], seconds: seconds! };
      if (value === to || stepSize! <= 0) return;
    }
  },
};

const curve: ProgramKind = {
  writeMethod: 'wCurveScan',
  maxCount: 10,
  slots: 'nnnntnnnnnnnnc',
  positions: repeatedPositions,
  *createSteps({ 8: isCooling, 9: first, 10: hysteresis, 13: segments }) {
    let target = first!;
    for (const [period, change, duration] of segments as unknown as [number, number, number][])
      for (let secondsLeft = duration; secondsLeft > 0; target = roundToTenth(target + change)) {
        const seconds = period > 0 ? Math.min(period, secondsLeft) : secondsLeft;
        yield { values: [roundToTenth(target + (isCooling ? hysteresis! : -hysteresis!)), target], seconds };
        secondsLeft -= seconds;
      }
  },
};

const interval: ProgramKind = {
  writeMethod: 'wTRange',
  maxCount: 20,
  slots: 'nnnnnnnnn',
  positions: { time: 4 },
  createSteps({ 4: from, 5: to, 6: presets, 7: first, 8: second }) {
    // An end before the start lies on the next day.
    const seconds = (secondOfDay(to!) - secondOfDay(from!) + DAY) % DAY;
    return seconds ? [{ seconds, values: presets ? [first!, second!] : undefined }] : [];
  },
};

const action: ProgramKind = { writeMethod: 'wListAction', maxCount: 20, slots: 'nnnnn' };

const timer: ProgramKind = { writeMethod: 'wTimeCtl', maxCount: 20, slots: 'nnnnnn', positions: { time: 4 } };

const loop: ProgramKind = {
  writeMethod: 'wTimeCircle',
  maxCount: 20,
  slots: 'nnnntnnnnnn',
  positions: { name: 4, time: 5, runs: 6 },
  createSteps: record => [7, 9].map(slot => ({ values: [record[slot]!], seconds: record[slot + 1]! })),
};

/** By list type. */
export const supplyKinds = [sequence, scan, interval, action];
export const regulatorKinds = [sequence, curve, interval, action, timer, loop];

const isSegment = (row: unknown) => Array.isArray(row) && row.length === 3 && row.every(Number.isFinite);
const slotChecks: Record<string, (slot: unknown) => boolean> = {
  n: Number.isFinite,
  t: slot => typeof slot === 'string',
  c: slot => Array.isArray(slot) && slot.length >= 1 && slot.length <= 5 && slot.every(isSegment),
};

export const isValidRecord = ({ slots }: ProgramKind, record: unknown[]) =>
  record.length === slots.length && record.every((slot, i) => slotChecks[slots[i]!]!(slot));

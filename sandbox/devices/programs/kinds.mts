/** The kinds of program that a device stores: how a record of each is laid out, and the steps that it makes of it. */
import { oneDecimal } from '../parts/ranges.mts';

/** Number, list type, enabled and weekdays, then the kind's own slots. An action row has only the first two. */
export type Stored = [id: number, type: number, ...rest: unknown[]];

/** Two values that are held for a while: volts and amperes, where to start and to stop regulating, or only on or off. */
export interface Step {
  seconds: number;
  /** None in the pause between two runs, and in an interval without presets. */
  values?: number[];
  waits?: true;
}

export interface Kind {
  /** The method that stores a record. */
  write: string;
  most: number;
  /** One letter for each slot: a number, a text, or a curve's segments. */
  slots: string;
  /** The slots of its start time, of its name, of the number of its runs and of the pause between them. */
  at?: { time: number; name?: number; runs?: number; pause?: number };
  /** One run. */
  steps?: (record: number[], actions: Stored[]) => Iterable<Step>;
}

export const [SEQUENCES, SCANS, INTERVALS, ACTIONS, TIMERS, LOOPS] = [0, 1, 2, 3, 4, 5];

const DAY = 86_400;
const repeated = { name: 4, time: 5, runs: 6, pause: 7 };

export function secondOfDay(unixSeconds: number) {
  const date = new Date(unixSeconds * 1000);
  return date.getHours() * 3600 + date.getMinutes() * 60 + date.getSeconds();
}

const sequence: Kind = {
  write: 'wListScan',
  most: 10,
  slots: 'nnnntnnnnn',
  at: repeated,
  // Rows count from 1, so a 0 leaves that end of the range open.
  steps: ({ 8: first, 9: last }, actions) =>
    (actions as number[][])
      .slice(Math.max(first! - 1, 0), last || undefined)
      .map(row => ({ values: row.slice(2, 4), seconds: row[4]! })),
};

const scan: Kind = {
  write: 'wVAScan',
  most: 10,
  slots: 'nnnntnnnnnnnnn',
  at: repeated,
  *steps({ 8: ofCurrent, 9: from, 10: to, 11: by, 12: seconds, 13: held }) {
    for (let value = from!; ; value += Math.sign(to! - value) * Math.min(by!, Math.abs(to! - value))) {
      yield { values: ofCurrent ? [held!, value] : [value, held!], seconds: seconds! };
      if (value === to || by! <= 0) return;
    }
  },
};

const curve: Kind = {
  write: 'wCurveScan',
  most: 10,
  slots: 'nnnntnnnnnnnnc',
  at: repeated,
  *steps({ 8: cools, 9: first, 10: hysteresis, 13: segments }) {
    let target = first!;
    for (const [period, change, duration] of segments as unknown as [number, number, number][])
      for (let left = duration; left > 0; target = oneDecimal(target + change)) {
        const seconds = period > 0 ? Math.min(period, left) : left;
        yield { values: [oneDecimal(target + (cools ? hysteresis! : -hysteresis!)), target], seconds };
        left -= seconds;
      }
  },
};

const interval: Kind = {
  write: 'wTRange',
  most: 20,
  slots: 'nnnnnnnnn',
  at: { time: 4 },
  steps({ 4: from, 5: to, 6: presets, 7: first, 8: second }) {
    // An end before the start lies on the next day.
    const seconds = (secondOfDay(to!) - secondOfDay(from!) + DAY) % DAY;
    return seconds ? [{ seconds, values: presets ? [first!, second!] : undefined }] : [];
  },
};

const action: Kind = { write: 'wListAction', most: 20, slots: 'nnnnn' };

const timer: Kind = { write: 'wTimeCtl', most: 20, slots: 'nnnnnn', at: { time: 4 } };

const loop: Kind = {
  write: 'wTimeCircle',
  most: 20,
  slots: 'nnnntnnnnnn',
  at: { name: 4, time: 5, runs: 6 },
  steps: record => [7, 9].map(slot => ({ values: [record[slot]!], seconds: record[slot + 1]! })),
};

/** By list type. */
export const supplyKinds = [sequence, scan, interval, action];
export const regulatorKinds = [sequence, curve, interval, action, timer, loop];

const numbers = (row: unknown) => Array.isArray(row) && row.length === 3 && row.every(Number.isFinite);
const checks: Record<string, (slot: unknown) => boolean> = {
  n: Number.isFinite,
  t: slot => typeof slot === 'string',
  c: slot => Array.isArray(slot) && slot.length >= 1 && slot.length <= 5 && slot.every(numbers),
};

export const fits = ({ slots }: Kind, record: unknown[]) =>
  record.length === slots.length && record.every((slot, i) => checks[slots[i]!]!(slot));

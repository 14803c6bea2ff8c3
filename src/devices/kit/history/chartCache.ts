/** The samples that the phone keeps of a device as one list, oldest first, and what is worked out of that list. */
import { forGood, wenDuData01Storage } from '../../../shell/storage';
import type { ChartColourPiece } from '../../../widgets/charts/series';
import { numberOf } from '../readings/numberOf';
import { is } from '../readings/readings';
import type { LogRecord } from './cloudLog';
import { logTime } from './samples';

export interface ChartCacheEntry {
  /** The phone's wall time, as `logTime` writes it. */
  time: string;
  /** In °C, a number or a text as the log gave it. */
  dataValue: unknown;
  /** 1 at rest, 0 at work. */
  status?: 0 | 1;
}

/** Local midnight so many calendar days before a moment, in Unix seconds. */
export const midnightBefore = (moment: Date, days: number): number =>
  new Date(moment.getFullYear(), moment.getMonth(), moment.getDate() - days).getTime() / 1000;

/** The phones' engine can't parse this text itself. */
function secondsOf(time: string): number {
  const [year = NaN, month = NaN, day = NaN, hours = NaN, minutes = NaN, seconds = NaN] = time
    .split(/[/ :]/)
    .map(Number);
  return new Date(year, month - 1, day, hours, minutes, seconds).getTime() / 1000;
}

/** Where the cloud is asked from. */
export const resumeAt = (cached: readonly ChartCacheEntry[], startTime: number): number =>
  cached.length ? secondsOf(cached.at(-1)!.time) + 1 : startTime;

/** A record without a number or a time is no sample. */
export const entriesOf = (records: readonly LogRecord[], withStatus: boolean): ChartCacheEntry[] =>
  records.flatMap(({ __time__: at, wd, wk }) =>
    Number.isFinite(numberOf(at) + numberOf(wd))
      ? { time: logTime(numberOf(at)), dataValue: wd, ...(withStatus && { status: is(wk, 0) ? 1 : 0 }) }
      : [],
  );

/** The newest entry stays however old it is: the next run goes on from it. */
export function withoutOld(entries: readonly ChartCacheEntry[], startTime: number): ChartCacheEntry[] {
  return entries.slice(entries.findIndex(({ time }) => secondsOf(time) >= startTime));
}

/** A range ends one sample behind a change of the status, and the last takes the other colour than the one before it. */
export function piecesOf(entries: readonly Pick<ChartCacheEntry, 'status'>[]): ChartColourPiece[] {
  const pieces: ChartColourPiece[] = [];
  entries.forEach(({ status }, at) => {
    if (status === undefined) return;
    const before = pieces.at(-1);
    const range = { ...(before && { gt: before.lte }), lte: at + 1 };
    if (at === entries.length - 1) pieces.push({ ...range, color: before?.color === 'green' ? 'red' : 'green' });
    else if (at > 0 && status !== entries[at - 1]!.status) pieces.push({ ...range, color: status ? 'red' : 'green' });
  });
  return pieces;
}

const keyOf = (businessId: string) => `wenDuData01${businessId}`;

const isEntry = (entry: unknown): entry is ChartCacheEntry =>
  typeof entry === 'object' && entry !== null && 'time' in entry && typeof entry.time === 'string';

/** What can't be read counts as empty. */
export async function getLocalData(businessId: string): Promise<ChartCacheEntry[]> {
  const key = keyOf(businessId);
  try {
    const stored = await wenDuData01Storage.load({ key });
    const entries = Array.isArray(stored) ? stored.filter(isEntry) : [];
    return Number.isFinite(resumeAt(entries, 0)) ? entries : [];
  } catch (error) {
    if (error instanceof Error && error.name === 'ExpiredError') void wenDuData01Storage.remove({ key });
    return [];
  }
}

export function saveLocalData(businessId: string, entries: readonly ChartCacheEntry[]): void {
  void wenDuData01Storage.save({ key: keyOf(businessId), data: entries, expires: forGood });
}

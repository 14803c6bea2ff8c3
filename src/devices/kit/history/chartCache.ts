/** The samples that the phone keeps of a device as one list, oldest first, and what is worked out of that list. */
import { noExpiry, wenDuData01Storage } from '../../../shell/storage';
import type { ChartColourPiece } from '../../../widgets/charts/series';
import { numberOf } from '../readings/numberOf';
import { isCode } from '../readings/readings';
import type { LogRecord } from './cloudLog';
import { formatLogTime } from './samples';

export interface ChartCacheEntry {
  /** The phone's wall time, as `logTime` writes it. */
  time: string;
  /** In °C, a number or a text as the log gave it. */
  dataValue: unknown;
  /** 1 at rest, 0 at work. */
  status?: 0 | 1;
}

/** Local midnight so many calendar days before a moment, in Unix seconds. */
export const midnightBefore = (date: Date, days: number): number =>
  new Date(date.getFullYear(), date.getMonth(), date.getDate() - days).getTime() / 1000;

/** The phones' engine can't parse this text itself. */
function parseLogTime(time: string): number {
  const [year = NaN, month = NaN, day = NaN, hours = NaN, minutes = NaN, seconds = NaN] = time
    .split(/[/ :]/)
    .map(Number);
  return new Date(year, month - 1, day, hours, minutes, seconds).getTime() / 1000;
}

/** Where the cloud is asked from. */
export const queryStartTime = (cachedEntries: readonly ChartCacheEntry[], startTime: number): number =>
  cachedEntries.length ? parseLogTime(cachedEntries.at(-1)!.time) + 1 : startTime;

/** A record without a number or a time is no sample. */
export const parseEntries = (records: readonly LogRecord[], withStatus: boolean): ChartCacheEntry[] =>
  records.flatMap(({ __time__: timestamp, wd, wk }) =>
    Number.isFinite(numberOf(timestamp) + numberOf(wd))
      ? {
          time: formatLogTime(numberOf(timestamp)),
          dataValue: wd,
          ...(withStatus && { status: isCode(wk, 0) ? 1 : 0 }),
        }
      : [],
  );

/** The newest entry stays however old it is: the next run goes on from it. */
export function dropOldEntries(entries: readonly ChartCacheEntry[], startTime: number): ChartCacheEntry[] {
  return entries.slice(entries.findIndex(({ time }) => parseLogTime(time) >= startTime));
}

/** A range ends one sample behind a change of the status, and the last takes the other colour than the one before it. */
export function createColourPieces(entries: readonly Pick<ChartCacheEntry, 'status'>[]): ChartColourPiece[] {
  const pieces: ChartColourPiece[] = [];
  entries.forEach(({ status }, index) => {
    if (status === undefined) return;
    const previousPiece = pieces.at(-1);
    const range = { ...(previousPiece && { gt: previousPiece.lte }), lte: index + 1 };
    if (index === entries.length - 1)
      pieces.push({ ...range, color: previousPiece?.color === 'green' ? 'red' : 'green' });
    else if (index > 0 && status !== entries[index - 1]!.status)
      pieces.push({ ...range, color: status ? 'red' : 'green' });
  });
  return pieces;
}

const storageKey = (businessId: string) => `wenDuData01${businessId}`;

const isEntry = (entry: unknown): entry is ChartCacheEntry =>
  typeof entry === 'object' && entry !== null && 'time' in entry && typeof entry.time === 'string';

/** What can't be read counts as empty. */
export async function getLocalData(businessId: string): Promise<ChartCacheEntry[]> {
  const key = storageKey(businessId);
  try {
    const stored = await wenDuData01Storage.load({ key });
    const entries = Array.isArray(stored) ? stored.filter(isEntry) : [];
    return Number.isFinite(queryStartTime(entries, 0)) ? entries : [];
  } catch (error) {
    if (error instanceof Error && error.name === 'ExpiredError') void wenDuData01Storage.remove({ key });
    return [];
  }
}

export function saveLocalData(businessId: string, entries: readonly ChartCacheEntry[]): void {
  void wenDuData01Storage.save({ key: storageKey(businessId), data: entries, expires: noExpiry });
}

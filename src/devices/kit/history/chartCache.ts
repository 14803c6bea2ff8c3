/** The cache of `StorageChartHistory`: one list of samples for each device, oldest first. */
import { loadValue, noExpiry, wenDuData01Storage } from '../../../shell/storage';
import type { ChartColourPiece } from '../../../widgets/charts/series';
import { parseNumber } from '../readings/parseNumber';
import { equalsCode } from '../readings/readings';
import type { LogRecord } from './cloudLog';
import { formatLogTime } from './samples';

export interface ChartCacheEntry {
  /** The time in the phone's time zone, as `formatLogTime` formats it. */
  time: string;
  /** The time in Unix seconds. */
  timeStemp: number;
  /** The temperature, in °C. A number or a string, as in the log. */
  dataValue: unknown;
  /** 0 while the device heats or cools, 1 while it is idle. */
  status?: 0 | 1;
}

/** Returns the local midnight `days` calendar days before a date, in Unix seconds. */
export const midnightDaysBefore = (date: Date, days: number): number =>
  new Date(date.getFullYear(), date.getMonth(), date.getDate() - days).getTime() / 1000;

/**
 * Parses a time from `formatLogTime`, and returns Unix seconds. `Date` can't parse this format in the JavaScript engine
 * of phones.
 */
function parseLogTime(time: string): number {
  const [year = NaN, month = NaN, day = NaN, hours = NaN, minutes = NaN, seconds = NaN] = time
    .split(/[/ :]/)
    .map(Number);
  return new Date(year, month - 1, day, hours, minutes, seconds).getTime() / 1000;
}

/** Parses the records of the cloud's log. Skips records without a time or a temperature. */
export const parseCacheEntries = (records: readonly LogRecord[], withStatus: boolean): ChartCacheEntry[] =>
  records.flatMap(({ __time__: timestamp, wd: temperature, wk: workState }): ChartCacheEntry | [] => {
    const seconds = parseNumber(timestamp);
    const isValid = Number.isFinite(seconds) && Number.isFinite(parseNumber(temperature));
    if (!isValid) return [];
    const entry = { time: formatLogTime(seconds), timeStemp: seconds, dataValue: temperature };
    return withStatus ? { ...entry, status: equalsCode(workState, 0) ? 1 : 0 } : entry;
  });

/**
 * Removes the entries from before `startTime`. Always keeps the newest entry, because the next query of the log
 * continues from its time.
 */
export function dropOldEntries(entries: readonly ChartCacheEntry[], startTime: number): ChartCacheEntry[] {
  const firstKeptIndex = entries.findIndex(({ timeStemp }) => timeStemp >= startTime);
  // If all entries are old, the index is -1, and `slice` returns the last one.
  return entries.slice(firstKeptIndex);
}

/**
 * Splits the samples into ranges of one color: red while the device heats or cools, green while it is idle. A range
 * also includes the first two samples after the change. The last range always has the other color than the range before
 * it.
 */
export function createColourPieces(entries: readonly Pick<ChartCacheEntry, 'status'>[]): ChartColourPiece[] {
  const pieces: ChartColourPiece[] = [];
  entries.forEach(({ status }, index) => {
    if (status === undefined) return;
    const isLast = index === entries.length - 1;
    const hasChanged = index > 0 && status !== entries[index - 1]!.status;
    if (!isLast && !hasChanged) return;
    const previousPiece = pieces.at(-1);
    const range = previousPiece ? { gt: previousPiece.lte, lte: index + 1 } : { lte: index + 1 };
    if (isLast) pieces.push({ ...range, color: previousPiece?.color === 'green' ? 'red' : 'green' });
    // The device is idle now, so it was working during the range that ends here, or the other way round.
    else pieces.push({ ...range, color: status ? 'red' : 'green' });
  });
  return pieces;
}

const storageKey = (businessId: string) => `wenDuData01${businessId}`;

/** Older versions of the app stored only `time`. */
type StoredEntry = Omit<ChartCacheEntry, 'timeStemp'> & { timeStemp?: number };

const isStoredEntry = (entry: unknown): entry is StoredEntry =>
  typeof entry === 'object' && entry !== null && 'time' in entry && typeof entry.time === 'string';

export interface ChartCache {
  entries: ChartCacheEntry[];
  /**
   * The time until which the cache is complete, in Unix seconds. `undefined` if it is empty, or if an older version of
   * the app has stored it: the phone may have been in another time zone then, so the times may be wrong.
   */
  loadedUntil?: number;
}

/** Returns an empty cache if it can't be read. */
export async function getLocalData(businessId: string): Promise<ChartCache> {
  const { value: stored } = await loadValue(wenDuData01Storage, storageKey(businessId));
  const storedEntries = Array.isArray(stored) ? stored.filter(isStoredEntry) : [];
  const entries = storedEntries
    .map(entry => ({ ...entry, timeStemp: entry.timeStemp ?? parseLogTime(entry.time) }))
    .filter(({ timeStemp }) => Number.isFinite(timeStemp))
    .map(entry => ({ ...entry, time: formatLogTime(entry.timeStemp) }));
  const hasExactTimes = storedEntries.every(({ timeStemp }) => timeStemp !== undefined);
  return { entries, loadedUntil: hasExactTimes ? entries.at(-1)?.timeStemp : undefined };
}

/** Adds new entries to the cached ones. Drops cached entries from the period of the new ones, to avoid duplicates. */
export function mergeEntries(
  cachedEntries: readonly ChartCacheEntry[],
  newEntries: readonly ChartCacheEntry[],
): ChartCacheEntry[] {
  const firstNewTime = newEntries[0]?.timeStemp ?? Infinity;
  return [...cachedEntries.filter(({ timeStemp }) => timeStemp < firstNewTime), ...newEntries];
}

export function saveLocalData(businessId: string, entries: readonly ChartCacheEntry[]): void {
  void wenDuData01Storage.save({ key: storageKey(businessId), data: entries, expires: noExpiry });
}

/** Prepares logged temperatures for a chart: parses them, thins them and converts them to the device's unit. */
import { twoDigits } from '../../../shell/dates';
import type { SampleRow } from '../../../shell/temperatureLog';
import type { Gap, Series } from '../../../widgets/charts/series';
import { parseNumber } from '../readings/parseNumber';
import { toFahrenheit } from '../readings/temperatureUnits';
import type { LogRecord } from './cloudLog';

/**
 * Formats Unix seconds as local time: "2024/5/31 08:30:00". Doesn't use `DateUtils.formatDate`, which is too slow for
 * thousands of samples.
 */
export function formatLogTime(seconds: number): string {
  const date = new Date(seconds * 1000);
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join(':');
  return `${date.getFullYear()}/${date.getMonth() + 1}/${date.getDate()} ${time}`;
}

/** Parses the records of the cloud's log. Skips records without a time or a temperature. */
export const parseSamples = (records: readonly LogRecord[]): SampleRow[] =>
  records.flatMap(record => {
    const data_value = parseNumber(record.wd);
    const time_stemp = parseNumber(record['__time__']);
    const isValid = Number.isFinite(data_value) && Number.isFinite(time_stemp);
    return isValid ? { time: formatLogTime(time_stemp), data_value, time_stemp } : [];
  });

/** The length of the periods in which `doSample` thins the samples, in seconds. */
const bucketSeconds = 20;

/**
 * Thins the samples, but keeps the shape of the curve: of all samples within 20 seconds, only the lowest and the
 * highest remain.
 */
export function doSample(rows: readonly SampleRow[]): SampleRow[] {
  const thinnedRows: SampleRow[] = [];
  let first = 0;
  while (first < rows.length) {
    let low = first;
    let high = first;
    let next = first + 1;
    while (next < rows.length && rows[next]!.time_stemp - rows[first]!.time_stemp <= bucketSeconds) {
      if (rows[next]!.data_value < rows[low]!.data_value) low = next;
      if (rows[next]!.data_value > rows[high]!.data_value) high = next;
      next++;
    }
    thinnedRows.push(rows[Math.min(low, high)]!);
    if (low !== high) thinnedRows.push(rows[Math.max(low, high)]!);
    first = next;
  }
  return thinnedRows;
}

/** Shorter intervals are never a gap, because samples can be this far apart after thinning. In seconds. */
const minGapSeconds = 120;

/**
 * Finds the gaps in a series: periods without samples that are longer than three times the device's usual interval. The
 * user can change how often the device logs, so the usual interval is that of the samples before and after the gap.
 * `times` are in Unix seconds.
 */
export function findGaps(times: readonly number[]): Gap[] {
  const intervals = times.slice(1).map((time, index) => time - times[index]!);
  const median = (values: number[]) => values.sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
  return intervals.flatMap((interval, index) => {
    if (interval <= minGapSeconds) return [];
    const intervalBefore = median(intervals.slice(Math.max(0, index - 3), index));
    const intervalAfter = median(intervals.slice(index + 1, index + 4));
    const usualInterval = Math.max(intervalBefore, intervalAfter);
    const isGap = usualInterval > 0 && interval > 3 * usualInterval;
    return isGap ? { index: index + 1, missingCount: Math.round(interval / usualInterval) - 1 } : [];
  });
}

/** Converts °C to °F, and rounds to an integer, halves away from zero. */
export function toWholeFahrenheit(celsius: number): number {
  const fahrenheit = toFahrenheit(celsius);
  // `|| 0` turns -0 into 0.
  return Math.sign(fahrenheit) * Math.round(Math.abs(fahrenheit)) || 0;
}

/**
 * Creates the series for a chart from the temperatures in a log, which are always in °C. The labels are times without
 * the year.
 */
export function toChartSeries(rows: readonly SampleRow[], usesFahrenheit: boolean): Series {
  const times = rows.map(({ time_stemp }) => time_stemp);
  return {
    labels: rows.map(({ time }) => time.slice(5)),
    values: rows.map(({ data_value }) => (usesFahrenheit ? toWholeFahrenheit(data_value) : data_value)),
    times,
    gaps: findGaps(times),
  };
}

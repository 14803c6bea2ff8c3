/** Logged temperatures on their way to a chart: read, thinned, and put into the device's unit. */
import { DateUtils } from '../../../shell/dates';
import type { SampleRow } from '../../../shell/temperatureLog';
import type { Series } from '../../../widgets/charts/series';
import { numberOf } from '../readings/numberOf';
import { toFahrenheit } from '../readings/degrees';
import type { LogRecord } from './cloudLog';

/** The phone's wall time of a log's Unix seconds. */
export const formatLogTime = (seconds: number): string =>
  DateUtils.formatDate(new Date(seconds * 1000), 'yyyy/M/d hh:mm:ss');

/** A record without a number or a time is no sample. */
export const parseSamples = (records: readonly LogRecord[]): SampleRow[] =>
  records.flatMap(record => {
    const [data_value, time_stemp] = [numberOf(record.wd), numberOf(record['__time__'])];
    return Number.isFinite(data_value + time_stemp) ? { time: formatLogTime(time_stemp), data_value, time_stemp } : [];
  });

const bucketSeconds = 20;

/** Keeps the shape of the curve: of a row and those shortly after it, the first lowest and the first highest. */
export function doSample(rows: readonly SampleRow[]): SampleRow[] {
  const thinnedRows: SampleRow[] = [];
  for (let first = 0, next = 1; first < rows.length; first = next++) {
    let [low, high] = [first, first];
    for (; next < rows.length && rows[next]!.time_stemp - rows[first]!.time_stemp <= bucketSeconds; next++) {
      if (rows[next]!.data_value < rows[low]!.data_value) low = next;
      if (rows[next]!.data_value > rows[high]!.data_value) high = next;
    }
    thinnedRows.push(rows[Math.min(low, high)]!);
    if (low !== high) thinnedRows.push(rows[Math.max(low, high)]!);
  }
  return thinnedRows;
}

/** A half goes away from zero. */
export function toWholeFahrenheit(celsius: number): number {
  const fahrenheit = toFahrenheit(celsius);
  return Math.sign(fahrenheit) * Math.round(Math.abs(fahrenheit)) || 0;
}

/** Labels go without the year. The log is always in °C. */
export const toChartSeries = (
  rows: readonly Pick<SampleRow, 'time' | 'data_value'>[],
  usesFahrenheit: boolean,
): Series => ({
  labels: rows.map(({ time }) => time.slice(5)),
  values: rows.map(({ data_value }) => (usesFahrenheit ? toWholeFahrenheit(data_value) : data_value)),
});

/** What the AC meter reports, and how each value of it is shown and exported. */
import { DateUtils } from '../../../shell/dates';
import { chinese, type TextKey } from '../../../shell/i18n';
import { numberOf } from '../../kit/readings/numberOf';
import { scaled } from '../../kit/readings/decimals';
import { places } from '../../kit/readings/places';
import type { ExportRow } from '../exportRows';

/** Raw values; what was no number is missing. */
export type AcMeterRecord = Readonly<Partial<Record<keyof typeof places.acMeter, number>>>;

/** Nothing of what is no list, or too short a one. */
export function readMeter(param: unknown): AcMeterRecord | undefined {
  const positions = Object.entries(places.acMeter);
  if (!Array.isArray(param) || param.length < positions.length) return undefined;
  const values = positions.map(([name, position]) => [name, numberOf(param[position])] as const);
  return Object.fromEntries(values.filter(([, raw]) => Math.abs(raw) <= Number.MAX_SAFE_INTEGER));
}

export interface Reading {
  id: string;
  label: TextKey;
  value(record: AcMeterRecord): string | undefined;
  unit(record: AcMeterRecord): string;
}

const reading = (
  id: keyof AcMeterRecord,
  label: TextKey,
  unit: string,
  decimals: number,
  shown = decimals,
): Reading => ({
  id,
  label,
  value: record => scaled(record[id], decimals, shown),
  unit: () => unit,
});

export const liveReadings: Reading[] = [
  reading('voltage', 'SC1000313', 'V', 2, 1),
  reading('current', 'SC1000314', 'A', 3),
  reading('power', 'DIANLIANG有功功率', 'W', 2),
  {
    ...reading('powerFactor', 'DIANLIANG功率因数', '', 2),
    // Capacitive or inductive.
    unit: ({ powerFactor }) => (powerFactor === undefined ? '' : powerFactor < 0 ? 'C' : 'L'),
  },
  reading('frequency', 'SHEBEICAOZUO频率', 'Hz', 2),
  {
    id: 'impedance',
    label: 'DIANLIANG阻抗',
    value: ({ voltage = NaN, current = 0 }) => (current > 0 ? scaled((voltage * 1000) / current, 2, 2) : undefined),
    unit: () => 'Ω',
  },
];

export const totals: Reading[] = [
  reading('energy', 'DIANLIANG总用电量', 'KWh', 3),
  reading('cost', 'DIANLIANG总电费', chinese('元'), 3),
  reading('hours', 'DIANLIANG用电时间', chinese('小时'), 3),
];

/** A value that the meter did not give leaves its cell empty. */
export const meterRow = ({ voltage, current, power, powerFactor }: AcMeterRecord, at: Date): ExportRow => [
  DateUtils.formatDate(at, 'M-d'),
  DateUtils.formatDate(at, 'hh:mm:ss'),
  scaled(voltage, 2, 2) ?? '',
  scaled(current, 3, 3) ?? '',
  scaled(power, 2, 2) ?? '',
  scaled(powerFactor, 2, 2) ?? '',
];

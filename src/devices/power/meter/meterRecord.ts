/** What the AC meter reports, and how each value of it is shown and exported. */
import { DateUtils } from '../../../shell/dates';
import { keepChinese, type TextKey } from '../../../shell/i18n';
import { numberOf } from '../../kit/readings/numberOf';
import { shiftAndRound } from '../../kit/readings/decimals';
import { statusPositions } from '../../kit/readings/statusPositions';
import type { ExportRow } from '../exportRows';

/** Raw values; what was no number is missing. */
export type AcMeterRecord = Readonly<Partial<Record<keyof typeof statusPositions.acMeter, number>>>;

/** Nothing of what is no list, or too short a one. */
export function parseMeterRecord(param: unknown): AcMeterRecord | undefined {
  const positions = Object.entries(statusPositions.acMeter);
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

const createReading = (
  id: keyof AcMeterRecord,
  label: TextKey,
  unit: string,
  decimals: number,
  shownDecimals = decimals,
): Reading => ({
  id,
  label,
  value: record => shiftAndRound(record[id], decimals, shownDecimals),
  unit: () => unit,
});

export const liveReadings: Reading[] = [
  createReading('voltage', 'SC1000313', 'V', 2, 1),
  createReading('current', 'SC1000314', 'A', 3),
  createReading('power', 'DIANLIANG有功功率', 'W', 2),
  {
    ...createReading('powerFactor', 'DIANLIANG功率因数', '', 2),
    // Capacitive or inductive.
    unit: ({ powerFactor }) => (powerFactor === undefined ? '' : powerFactor < 0 ? 'C' : 'L'),
  },
  createReading('frequency', 'SHEBEICAOZUO频率', 'Hz', 2),
  {
    id: 'impedance',
    label: 'DIANLIANG阻抗',
    value: ({ voltage = NaN, current = 0 }) =>
      current > 0 ? shiftAndRound((voltage * 1000) / current, 2, 2) : undefined,
    unit: () => 'Ω',
  },
];

export const totals: Reading[] = [
  createReading('energy', 'DIANLIANG总用电量', 'KWh', 3),
  createReading('cost', 'DIANLIANG总电费', keepChinese('元'), 3),
  createReading('hours', 'DIANLIANG用电时间', keepChinese('小时'), 3),
];

/** A value that the meter did not give leaves its cell empty. */
export const createMeterRow = ({ voltage, current, power, powerFactor }: AcMeterRecord, time: Date): ExportRow => [
  DateUtils.formatDate(time, 'M-d'),
  DateUtils.formatDate(time, 'hh:mm:ss'),
  shiftAndRound(voltage, 2, 2) ?? '',
  shiftAndRound(current, 3, 3) ?? '',
  shiftAndRound(power, 2, 2) ?? '',
  shiftAndRound(powerFactor, 2, 2) ?? '',
];

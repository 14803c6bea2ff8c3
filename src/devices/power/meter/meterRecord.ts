/** The values that the AC meter reports, and how each of them is displayed and exported. */
import { DateUtils } from '../../../shell/dates';
import { keepChinese, type TextKey } from '../../../shell/i18n';
import { parseNumber } from '../../kit/readings/parseNumber';
import { shiftAndRound, formatRawNumber } from '../../kit/readings/decimals';
import { statusPositions } from '../../kit/readings/statusPositions';
import type { ExportRow } from '../exportRows';

/** The raw values by name. Values that aren't numbers are missing. */
export type AcMeterRecord = Readonly<Partial<Record<keyof typeof statusPositions.acMeter, number>>>;

/** Parses a status array. Returns `undefined` if it isn't an array or is too short. */
export function parseMeterRecord(param: unknown): AcMeterRecord | undefined {
  const positions = Object.entries(statusPositions.acMeter);
  if (!Array.isArray(param) || param.length < positions.length) return undefined;
  const values = positions.map(([name, position]) => [name, parseNumber(param[position])] as const);
  // The comparison is also `false` for NaN.
  const validValues = values.filter(([, raw]) => Math.abs(raw) <= Number.MAX_SAFE_INTEGER);
  return Object.fromEntries(validValues);
}

/** A value as the screen displays it. */
export interface Reading {
  id: string;
  label: TextKey;
  formatValue(record: AcMeterRecord): string | undefined;
  getUnit(record: AcMeterRecord): string;
}

const createReading = (
  id: keyof AcMeterRecord,
  label: TextKey,
  unit: string,
  decimals: number,
  /** Decimals of the displayed text, if different from `decimals`. */
  shownDecimals = decimals,
): Reading => ({
  id,
  label,
  formatValue: record => shiftAndRound(record[id], decimals, shownDecimals),
  getUnit: () => unit,
});

export const liveReadings: Reading[] = [
  createReading('voltage', 'SC1000313', 'V', 2, 1),
  createReading('current', 'SC1000314', 'A', 3),
  createReading('power', 'DIANLIANG有功功率', 'W', 2),
  {
    ...createReading('powerFactor', 'DIANLIANG功率因数', '', 2),
    // C for capacitive, L for inductive.
    getUnit({ powerFactor }) {
      if (powerFactor === undefined) return '';
      return powerFactor < 0 ? 'C' : 'L';
    },
  },
  createReading('frequency', 'SHEBEICAOZUO频率', 'Hz', 2),
  {
    id: 'impedance',
    label: 'DIANLIANG阻抗',
    // The raw voltage is in 0.01 V and the raw current in mA, so the quotient is in 0.01 Ω.
    formatValue: ({ voltage = NaN, current = 0 }) =>
      current > 0 ? formatRawNumber((voltage * 1000) / current, 2) : undefined,
    getUnit: () => 'Ω',
  },
];

export const totalReadings: Reading[] = [
  createReading('energy', 'DIANLIANG总用电量', 'KWh', 3),
  createReading('cost', 'DIANLIANG总电费', keepChinese('元'), 3),
  createReading('hours', 'DIANLIANG用电时间', keepChinese('小时'), 3),
];

export const meterCsvHeader = 'Day,Time,Voltage(V),Current(A),Power(W),Power factor';

/** Values that the meter didn't report become empty cells. */
export const createMeterExportRow = (
  { voltage, current, power, powerFactor }: AcMeterRecord,
  time: Date,
): ExportRow => [
  DateUtils.formatDate(time, 'M-d'),
  DateUtils.formatDate(time, 'hh:mm:ss'),
  formatRawNumber(voltage, 2) ?? '',
  formatRawNumber(current, 3) ?? '',
  formatRawNumber(power, 2) ?? '',
  formatRawNumber(powerFactor, 2) ?? '',
];

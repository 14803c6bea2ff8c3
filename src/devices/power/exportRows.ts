/** Exports the measurements of a power supply as a CSV file. */
import { DateUtils } from '../../shell/dates';
import { daoChuShuJu } from '../kit/history/writeCsv';
import { getScaledValue, type SupplyValues } from '../kit/readings/registers';

/** The cells of one row. Each report adds a row. */
export type ExportRow = readonly string[];

const csvHeader = 'Day,Time,Voltage(V),Current(A),Power(W),INPUT(V)';
/**
 * The columns after the time: the register, and the number of decimals in the file, which doesn't depend on the model.
 */
const columns = [
  ['voltage', 2],
  ['current', 3],
  ['power', 2],
  ['input', 2],
] as const;

/** Values that the supply didn't report become empty cells. */
export const createExportRow = (supply: SupplyValues, time: Date): ExportRow => [
  DateUtils.formatDate(time, 'M-d'),
  DateUtils.formatDate(time, 'hh:mm:ss'),
  ...columns.map(([name, decimals]) => getScaledValue(supply, name, decimals) ?? ''),
];

/** Shows an alert that starts with `errorCode` if the file can't be written. */
export const exportRows = (nickName: string, rows: readonly ExportRow[], errorCode?: string): Promise<void> =>
  daoChuShuJu(nickName, csvHeader, rows, errorCode);

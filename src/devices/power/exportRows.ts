/** What a supply measured during a visit, row by row, and the file that is made of it. */
import { DateUtils } from '../../shell/dates';
import { daoChuShuJu } from '../kit/history/writeCsv';
import { registerValue, type SupplyValues } from '../kit/readings/registers';

export type ExportRow = readonly string[];

const csvHeader = 'Day,Time,Voltage(V),Current(A),Power(W),INPUT(V)';
/** The same decimals for every model. */
const columns = [
  ['voltage', 2],
  ['current', 3],
  ['power', 2],
  ['input', 2],
] as const;

/** A value that the supply did not give leaves its cell empty. */
export const createExportRow = (supply: SupplyValues, time: Date): ExportRow => [
  DateUtils.formatDate(time, 'M-d'),
  DateUtils.formatDate(time, 'hh:mm:ss'),
  ...columns.map(([name, decimals]) => registerValue(supply, name, decimals) ?? ''),
];

/** The code begins the alert when the file can't be written. */
export const exportRows = (nickName: string, rows: readonly ExportRow[], errorCode?: string): Promise<void> =>
  daoChuShuJu(nickName, csvHeader, rows, errorCode);

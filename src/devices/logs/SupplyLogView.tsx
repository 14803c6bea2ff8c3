/** The view of `SupplyLog`. */
import { createScreen } from '../../navigation/createScreen';
import { t } from '../../shell/i18n';
import { type Column, TableRow } from '../kit/lists/TableRow';
import { LogTable } from './records/LogTable';
import { SupplyLog } from './SupplyLog';

/**
 * Shows each record as time, voltage and current, the order in which `parseRecord` builds the
 * cells. Table and rows share these widths; the time takes 2.9 of 4.9 parts, about 59 percent.
 */
const columns: Column[] = [
  { flex: 2.9, align: 'left' },
  { flex: 1, align: 'right' },
  { flex: 1, align: 'right' },
];
/**
 * Defined outside the component, so the table gets the same function on every render.
 */
const renderRow = (cells: string[]) => <TableRow columns={columns} cells={cells} />;

const SupplyLogView = ({ screen }: { screen: SupplyLog }) => {
  const { list, range, logExport } = screen;
  return (
    <LogTable
      list={list}
      range={range}
      columns={columns}
      headers={[t('WENDURIZHI时间'), 'V', 'A']}
      renderRow={renderRow}
      logExport={logExport}
      onExport={() => void screen.daoChuShuJu()}
    />
  );
};

export default createScreen(SupplyLog, SupplyLogView);

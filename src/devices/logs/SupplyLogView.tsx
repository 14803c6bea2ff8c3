/** What a power supply's log shows. */
import { asScreen } from '../../navigation/asScreen';
import { t } from '../../shell/i18n';
import { type Column, TableRow } from '../kit/lists/Table';
import { LogTable } from './records/LogTable';
import { SupplyLog } from './SupplyLog';

const columns: Column[] = [
  { flex: 2.9, align: 'left' },
  { flex: 1, align: 'right' },
  { flex: 1, align: 'right' },
];
const row = (cells: string[]) => <TableRow columns={columns} cells={cells} />;

const SupplyLogView = ({ screen }: { screen: SupplyLog }) => {
  const { list, range, run } = screen;
  return (
    <LogTable
      list={list}
      range={range}
      columns={columns}
      heads={[t('WENDURIZHI时间'), 'V', 'A']}
      row={row}
      run={run}
      onExport={() => void screen.daoChuShuJu()}
    />
  );
};

export default asScreen(SupplyLog, SupplyLogView);

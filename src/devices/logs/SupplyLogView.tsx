/** What a power supply's log shows. */
import { asScreen } from '../../navigation/asScreen';
import { t } from '../../shell/i18n';
import { GrowingListView } from '../kit/lists/GrowingListView';
import { type Column, TableRow } from '../kit/lists/Table';
import { ExportWait, KeepingNote, LogHead, RangeBar, RangeDialogs } from './records/LogPieces';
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
    <>
      <GrowingListView
        list={list}
        above={
          <>
            <RangeBar
              range={range}
              onQuery={() => list.reload()}
              run={run}
              onExport={() => void screen.daoChuShuJu()}
            />
            <KeepingNote />
          </>
        }
        head={<LogHead columns={columns} cells={[t('WENDURIZHI时间'), 'V', 'A']} />}
        row={row}
      />
      <RangeDialogs range={range} />
      <ExportWait run={run} />
    </>
  );
};

export default asScreen(SupplyLog, SupplyLogView);

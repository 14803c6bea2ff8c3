/** What the operation log shows. */
import { asScreen } from '../../navigation/asScreen';
import { t } from '../../shell/i18n';
import { GrowingListView } from '../kit/lists/GrowingListView';
import { type Column, TableRow } from '../kit/lists/Table';
import { ActionLog, LevelActionLog } from './ActionLog';
import { KeepingNote, LogHead, RangeBar, RangeDialogs } from './records/LogPieces';

const columns: Column[] = [
  { flex: 1, align: 'left' },
  { flex: 2, align: 'center' },
  { flex: 1, align: 'right' },
];
const row = (cells: string[]) => <TableRow columns={columns} cells={cells} />;

const ActionLogView = ({ screen: { list, range } }: { screen: ActionLog }) => (
  <>
    <GrowingListView
      list={list}
      above={
        <>
          <RangeBar range={range} onQuery={() => list.reload()} />
          <KeepingNote />
        </>
      }
      head={<LogHead columns={columns} cells={[t('WENDURIZHI类型'), t('WENDURIZHI时间'), t('SHEBEICAOZUO执行')]} />}
      row={row}
    />
    <RangeDialogs range={range} />
  </>
);

export default asScreen(ActionLog, ActionLogView);
export const LevelActionLogScreen = asScreen(LevelActionLog, ActionLogView);

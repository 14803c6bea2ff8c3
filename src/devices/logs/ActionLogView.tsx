/** The view of `ActionLog`. */
import { createScreen } from '../../navigation/createScreen';
import { t } from '../../shell/i18n';
import { type Column, TableRow } from '../kit/lists/TableRow';
import { ActionLog, LevelActionLog } from './ActionLog';
import { LogTable } from './records/LogTable';

/**
 * Draws a log as a table with three cells per record, in the order in which `parseRecord` returns
 * them: cause, time, action. One view serves both screen classes, since they differ only in the
 * text of a cause.
 */
const columns: Column[] = [
  { flex: 1, align: 'left' },
  { flex: 2, align: 'center' },
  { flex: 1.15, align: 'right' },
];
const renderRow = (cells: string[]) => <TableRow columns={columns} cells={cells} />;

const ActionLogView = ({ screen: { list, range } }: { screen: ActionLog }) => (
  <LogTable
    list={list}
    range={range}
    columns={columns}
    headers={[t('WENDURIZHI类型'), t('WENDURIZHI时间'), t('SHEBEICAOZUO执行')]}
    renderRow={renderRow}
  />
);

export default createScreen(ActionLog, ActionLogView);
/**
 * `LevelActionLog` extends `ActionLog`, so the same view accepts it.
 */
export const LevelActionLogScreen = createScreen(LevelActionLog, ActionLogView);

/** The content of a log screen: the time range, an optional chart, and the table. */
import type { ReactNode } from 'react';

import { type PagedListViewProps, PagedListView } from '../../kit/lists/PagedListView';
import type { Column } from '../../kit/lists/TableRow';
import type { LogExport } from './LogExport';
import { ExportWaitDialog, RetentionNote, LogTableHeader, RangeBar, RangePicker } from './logComponents';
import type { LogRange } from './LogRange';

interface LogTableProps<T> extends Pick<PagedListViewProps<T>, 'list' | 'renderRow'> {
  range: LogRange;
  columns: readonly Column[];
  headers: readonly ReactNode[];
  chart?: ReactNode;
  /** Only for screens with an export. */
  logExport?: LogExport;
  onExport?: () => void;
}

export const LogTable = <T,>({
  list,
  renderRow,
  range,
  columns,
  headers,
  chart,
  logExport,
  onExport,
}: LogTableProps<T>) => (
  <>
    <PagedListView
      list={list}
      pageHeader={
        <>
          <RangeBar range={range} onQuery={() => list.reload()} logExport={logExport} onExport={onExport} />
          {chart}
          <RetentionNote />
        </>
      }
      listHeader={<LogTableHeader columns={columns} cells={headers} />}
      renderRow={renderRow}
    />
    <RangePicker range={range} />
    {logExport ? <ExportWaitDialog logExport={logExport} /> : null}
  </>
);

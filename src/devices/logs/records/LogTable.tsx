/** The page of a log that is listed: the range, perhaps a chart, and the rows under their head. */
import type { ReactNode } from 'react';

import { type PagedListViewProps, PagedListView } from '../../kit/lists/PagedListView';
import type { Column } from '../../kit/lists/TableRow';
import type { LogExport } from './LogExport';
import { ExportWait, RetentionNote, LogTableHead, RangeBar, RangeDialogs } from './logComponents';
import type { LogRange } from './LogRange';

interface LogTableProps<T> extends Pick<PagedListViewProps<T>, 'list' | 'renderRow'> {
  range: LogRange;
  columns: readonly Column[];
  headers: readonly ReactNode[];
  chart?: ReactNode;
  /** Of a screen that exports. */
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
      listHeader={<LogTableHead columns={columns} cells={headers} />}
      renderRow={renderRow}
    />
    <RangeDialogs range={range} />
    {logExport ? <ExportWait logExport={logExport} /> : null}
  </>
);

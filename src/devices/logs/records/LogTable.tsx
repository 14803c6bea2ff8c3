/** The page of a log that is listed: the range, perhaps a chart, and the rows under their head. */
import type { ReactNode } from 'react';

import { type GrowingListProps, GrowingListView } from '../../kit/lists/GrowingListView';
import type { Column } from '../../kit/lists/Table';
import type { LogExport } from './LogExport';
import { ExportWait, KeepingNote, LogHead, RangeBar, RangeDialogs } from './LogPieces';
import type { LogRange } from './LogRange';

interface LogTableProps<T> extends Pick<GrowingListProps<T>, 'list' | 'row'> {
  range: LogRange;
  columns: readonly Column[];
  heads: readonly ReactNode[];
  chart?: ReactNode;
  /** Of a screen that exports. */
  run?: LogExport;
  onExport?: () => void;
}

export const LogTable = <T,>({ list, row, range, columns, heads, chart, run, onExport }: LogTableProps<T>) => (
  <>
    <GrowingListView
      list={list}
      above={
        <>
          <RangeBar range={range} onQuery={() => list.reload()} run={run} onExport={onExport} />
          {chart}
          <KeepingNote />
        </>
      }
      head={<LogHead columns={columns} cells={heads} />}
      row={row}
    />
    <RangeDialogs range={range} />
    {run ? <ExportWait run={run} /> : null}
  </>
);

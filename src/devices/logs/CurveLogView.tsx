/** The view of `CurveLog`. */
import { createScreen } from '../../navigation/createScreen';
import { Page } from '../../widgets/Page';
import { CurveLog } from './CurveLog';
import { RetentionNote, LogChart, RangeBar, RangePicker } from './records/logComponents';

/**
 * Lays out the curve below the bar that starts queries and exports. The handlers don't await their
 * work, so a second query can begin while the first still runs; `CurveLog` counts its queries for
 * this case.
 */
const CurveLogView = ({ screen }: { screen: CurveLog }) => (
  <Page>
    <RangeBar
      range={screen.range}
      onQuery={() => void screen.chaXunShuJu()}
      logExport={screen.logExport}
      onExport={() => void screen.daoChuShuJu()}
    />
    <LogChart option={screen.state.chartOption} />
    <RetentionNote />
    <RangePicker range={screen.range} />
  </Page>
);

export default createScreen(CurveLog, CurveLogView);

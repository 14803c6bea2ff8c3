/** What the page of the coloured temperature curve shows. */
import { asScreen } from '../../navigation/asScreen';
import { Page } from '../../widgets/Page';
import { CurveLog } from './CurveLog';
import { KeepingNote, LogChart, RangeBar, RangeDialogs } from './records/LogPieces';

const CurveLogView = ({ screen }: { screen: CurveLog }) => (
  <Page>
    <RangeBar
      range={screen.range}
      onQuery={() => void screen.chaXunShuJu()}
      run={screen.run}
      onExport={() => void screen.daoChuShuJu()}
    />
    <LogChart option={screen.state.chartOption} />
    <KeepingNote />
    <RangeDialogs range={screen.range} />
  </Page>
);

export default asScreen(CurveLog, CurveLogView);

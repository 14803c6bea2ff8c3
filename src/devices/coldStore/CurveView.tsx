/** A cold store's history, and nothing else. */
import { createScreen } from '../../navigation/createScreen';
import { TrendChart, type TrendChartProps } from '../../widgets/charts/TrendChart';
import { Page } from '../../widgets/Page';
import { HistoryCard } from '../kit/history/HistoryCard';
import { curveAxis, ColdStoreCurve } from './history';

const Chart = (props: TrendChartProps) => <TrendChart {...props} height={150} bounds={curveAxis} />;

const CurveView = ({ screen }: { screen: ColdStoreCurve }) => (
  <Page>
    <HistoryCard window={screen.history.window} Chart={Chart} withoutSparkline />
  </Page>
);

export default createScreen(ColdStoreCurve, CurveView);

/** The view of the screen that shows only a cold store's temperature chart. */
import { createScreen } from '../../navigation/createScreen';
import { TrendChart, type TrendChartProps } from '../../widgets/charts/TrendChart';
import { Page } from '../../widgets/Page';
import { HistoryCard } from '../kit/history/HistoryCard';
import { getCurveChartBounds, ColdStoreCurve } from './history';

const Chart = (props: TrendChartProps) => <TrendChart {...props} height={150} bounds={getCurveChartBounds} />;

const ColdStoreCurveView = ({ screen }: { screen: ColdStoreCurve }) => (
  <Page>
    <HistoryCard window={screen.history.window} Chart={Chart} withoutSparkline />
  </Page>
);

export default createScreen(ColdStoreCurve, ColdStoreCurveView);

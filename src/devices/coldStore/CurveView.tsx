/** A cold store's history, and nothing else. */
import { asScreen } from '../../navigation/asScreen';
import { TrendChart, type TrendChartProps } from '../../widgets/charts/TrendChart';
import { Page } from '../../widgets/Page';
import { HistoryCard } from '../kit/history/HistoryCard';
import { curveAxis, IndexLengKuTuBiao } from './history';

const Chart = (chart: TrendChartProps) => <TrendChart {...chart} height={150} bounds={curveAxis} />;

const CurveView = ({ screen }: { screen: IndexLengKuTuBiao }) => (
  <Page>
    <HistoryCard window={screen.history.window} Chart={Chart} plainSlider />
  </Page>
);

export default asScreen(IndexLengKuTuBiao, CurveView);

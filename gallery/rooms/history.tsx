/** Histories, in the page's own drawing and in the web chart's. */
import type { ReactNode } from 'react';

import { ChartWindow } from '../../src/devices/kit/history/ChartWindow';
import { HistoryCard } from '../../src/devices/kit/history/HistoryCard';
import { ChartRangeSlider } from '../../src/widgets/charts/ChartRangeSlider';
import { ChartWebView } from '../../src/widgets/charts/ChartWebView';
import { LineChartClass } from '../../src/widgets/charts/LineChartClass';
import type { Pair, Series } from '../../src/widgets/charts/series';
import { TrendChart } from '../../src/widgets/charts/TrendChart';
import { trendOption } from '../../src/widgets/charts/trendOption';
import { useColumn } from '../../src/widgets/column';
import { Text } from '../../src/widgets/Text';
import { colors, gutter, space } from '../../src/widgets/theme';
import { exhibit, type Exhibit } from '../exhibit';
import { Owner, told } from '../owner';

/**
 * Makes one sample per hour, the same on every load because nothing is random. The index 0 gives
 * "12/1 00:00:00" and 21; the index 47 gives "12/2 23:00:00". Rounding before the division by 10
 * leaves one decimal, and the two waves keep the values from 15.1 to 26.9. A count of 0 gives two
 * empty lists.
 */
const seriesOf = (count: number): Series => {
  const hours = Array.from({ length: count }, (_, at) => at);
  return {
    labels: hours.map(at => `12/${1 + Math.floor(at / 24)} ${String(at % 24).padStart(2, '0')}:00:00`),
    values: hours.map(at => Math.round(210 + 50 * Math.sin(at / 5) + 9 * Math.sin(at * 3)) / 10),
  };
};
/**
 * The keys double as the choices of the `series` option, so their order matters: the first one,
 * "two days", is the default.
 */
const samples = { 'two days': seriesOf(48), 'one sample': seriesOf(1), none: seriesOf(0) };
const some = Object.keys(samples) as (keyof typeof samples)[];
const days = samples['two days'];
/**
 * Ignores the least value and leaves 8 above the greatest, so data from 15 to 25 is drawn from 0
 * to 33.
 */
const fromZero = (_least: number, most: number) => [0, most + 8] as const;
/**
 * The leading `undefined` makes the chart's own colour the default.
 */
const inks = [undefined, colors.cool, colors.violet] as const;

/** Hands down the room inside a form's card. */
const Wide = ({ children }: { children: (width: number) => ReactNode }) =>
  children(useColumn().width - 2 * (gutter + space));

/**
 * Both calls get the same series, so the window's data and its chart option describe the same
 * samples.
 */
const windowOf = (series: Series) => {
  const window = new ChartWindow();
  window.replace(series);
  window.setChartOption(series);
  return window;
};
/**
 * Created once when the module loads, so redraws get the same ChartWindow instead of a new one.
 * Each key of `samples` needs an entry here, because HistoryCard looks its window up by the chosen
 * series.
 */
const windows = {
  'two days': windowOf(days),
  'one sample': windowOf(samples['one sample']),
  none: windowOf(samples.none),
};

/**
 * Series and lists are no plain values, so `render` looks them up by name, or by a flag as for
 * `data`. The charts that need a width in numbers get it from Wide. The slider's range starts at
 * its full extent, such as 10 to 20 when `min` is 10 and `max` is 20; `Pair` is stated because
 * TypeScript would infer a list of any length.
 */
export const history: Exhibit[] = [
  exhibit(
    'LineChartClass',
    {
      series: some,
      height: [150, 90, 260],
      markerFontSize: [12, 8],
      averageFontSize: [13, 9],
      lineColor: inks,
      backgroundColor: [colors.card, colors.accentSoft],
      showMarkPoint: [true, false],
      showAverageLine: [true, false],
      showAverageText: [true, false],
      showArea: [true, false],
      areaTopOpacity: [0.35, 0.8],
      showProbe: [true, false],
      probeLineColor: inks,
      probeTextColor: [colors.text, colors.violet],
    },
    ({ series, ...chosen }) => (
      <Wide>{width => <LineChartClass {...chosen} series={samples[series]} width={width} />}</Wide>
    ),
  ),
  exhibit(
    'ChartRangeSlider',
    {
      min: [0, 10],
      max: [47, 20],
      step: [1, 0, 6],
      data: [true, false],
      sliderLength: [200, 320],
      lineColor: inks,
      trackColor: [colors.line, colors.tealSoft],
    },
    ({ data, ...chosen }) => (
      <Owner<Pair> of={[chosen.min, chosen.max]}>
        {(values, keep) => (
          <>
            <ChartRangeSlider
              {...chosen}
              values={values}
              data={data ? days.values : undefined}
              onValuesChange={keep}
              onValuesChangeFinish={told('onValuesChangeFinish')}
            />
            <Text>{values.join(' to ')}</Text>
          </>
        )}
      </Owner>
    ),
  ),
  exhibit(
    'HistoryCard',
    { series: some, title: [undefined, 'Trend'], plainSlider: [false, true], withoutSlider: [false, true] },
    chosen => <HistoryCard {...chosen} window={windows[chosen.series]} />,
    { ownGround: true },
  ),
  exhibit(
    'ChartWebView',
    {
      height: [undefined, 150],
      width: [undefined, 250],
      backgroundColor: ['transparent', colors.accentSoft],
      nestedScrollEnabled: [undefined, true],
    },
    chosen => <ChartWebView {...chosen} option={trendOption(days)} onPress={told('onPress')} />,
  ),
  exhibit(
    'TrendChart',
    { series: some, height: [170, 250], bounds: ['roomy', 'from zero'] },
    ({ bounds, ...chosen }) => (
      <Wide>
        {width => (
          <TrendChart
            height={chosen.height}
            series={samples[chosen.series]}
            width={width}
            bounds={bounds === 'roomy' ? undefined : fromZero}
          />
        )}
      </Wide>
    ),
  ),
];

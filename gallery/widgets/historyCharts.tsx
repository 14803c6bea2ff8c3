/** Demos of charts for logged values. Some are drawn by the app itself, others by a web page. */
import type { ReactNode } from 'react';

import { ChartWindow } from '../../src/devices/kit/history/ChartWindow';
import { HistoryCard } from '../../src/devices/kit/history/HistoryCard';
import { ChartRangeSlider } from '../../src/widgets/charts/ChartRangeSlider';
import { ChartWebView } from '../../src/widgets/charts/ChartWebView';
import { LineChartClass } from '../../src/widgets/charts/LineChartClass';
import type { IndexRange, Series } from '../../src/widgets/charts/series';
import { TrendChart } from '../../src/widgets/charts/TrendChart';
import { trendOption } from '../../src/widgets/charts/trendOption';
import { usePageSize } from '../../src/widgets/usePageSize';
import { Text } from '../../src/widgets/Text';
import { colors, gutter, cardPadding } from '../../src/widgets/theme';
import { createDemo, type WidgetDemo } from '../createDemo';
import { WithState, showCall } from '../simulatedScreen';

/** Creates one temperature per hour, from December 1st. */
const createSeries = (count: number): Series => {
  const hours = Array.from({ length: count }, (_, hour) => hour);
  return {
    labels: hours.map(hour => `12/${1 + Math.floor(hour / 24)} ${String(hour % 24).padStart(2, '0')}:00:00`),
    values: hours.map(hour => Math.round(210 + 50 * Math.sin(hour / 5) + 9 * Math.sin(hour * 3)) / 10),
  };
};
const samples = {
  'two days': createSeries(48),
  'with gaps': { ...createSeries(48), gaps: [20, 21].map(index => ({ index, missingCount: 5 })) },
  'one sample': createSeries(1),
  none: createSeries(0),
};
const seriesNames = Object.keys(samples) as (keyof typeof samples)[];
const twoDays = samples['two days'];
const boundsFromZero = (_min: number, max: number) => [0, max + 8] as const;
const colorChoices = [undefined, colors.cool, colors.violet] as const;

/** Calls `children` with the width of the area inside a variant's card. */
const WithCardWidth = ({ children }: { children: (width: number) => ReactNode }) =>
  children(usePageSize().width - 2 * (gutter + cardPadding));

const createWindow = (series: Series) => {
  const window = new ChartWindow();
  window.setFullSeries(series);
  window.redraw();
  return window;
};
const windows = {
  'two days': createWindow(twoDays),
  'with gaps': createWindow(samples['with gaps']),
  'one sample': createWindow(samples['one sample']),
  none: createWindow(samples.none),
};

export const historyCharts: WidgetDemo[] = [
  createDemo(
    'LineChartClass',
    {
      series: seriesNames,
      height: [150, 90, 260],
      markerFontSize: [12, 8],
      averageFontSize: [13, 9],
      lineColor: colorChoices,
      backgroundColor: [colors.card, colors.accentSoft],
      showMarkPoint: [true, false],
      showAverageLine: [true, false],
      showAverageText: [true, false],
      showArea: [true, false],
      areaTopOpacity: [0.35, 0.8],
      showProbe: [true, false],
      probeLineColor: colorChoices,
      probeTextColor: [colors.text, colors.violet],
    },
    ({ series, ...options }) => (
      <WithCardWidth>{width => <LineChartClass {...options} series={samples[series]} width={width} />}</WithCardWidth>
    ),
  ),
  createDemo(
    'ChartRangeSlider',
    {
      min: [0, 10],
      max: [47, 20],
      step: [1, 0, 6],
      data: [true, false],
      sliderLength: [200, 320],
      lineColor: colorChoices,
      trackColor: [colors.line, colors.tealSoft],
    },
    ({ data, ...options }) => (
      <WithState<IndexRange> initial={[options.min, options.max]}>
        {(values, setValues) => (
          <>
            <ChartRangeSlider
              {...options}
              values={values}
              data={data ? twoDays : undefined}
              onValuesChange={setValues}
              onValuesChangeFinish={showCall('onValuesChangeFinish')}
            />
            <Text>{values.join(' to ')}</Text>
          </>
        )}
      </WithState>
    ),
  ),
  createDemo(
    'HistoryCard',
    { series: seriesNames, title: [undefined, 'Trend'], withoutSparkline: [false, true], withoutSlider: [false, true] },
    options => <HistoryCard {...options} window={windows[options.series]} />,
    { hasOwnBackground: true },
  ),
  createDemo(
    'ChartWebView',
    {
      height: [undefined, 150],
      width: [undefined, 250],
      backgroundColor: ['transparent', colors.accentSoft],
      nestedScrollEnabled: [undefined, true],
    },
    options => <ChartWebView {...options} option={trendOption(twoDays)} onPress={showCall('onPress')} />,
  ),
  createDemo(
    'TrendChart',
    { series: seriesNames, height: [170, 250], bounds: ['roomy', 'from zero'] },
    ({ bounds, ...options }) => (
      <WithCardWidth>
        {width => (
          <TrendChart
            height={options.height}
            series={samples[options.series]}
            width={width}
            bounds={bounds === 'roomy' ? undefined : boundsFromZero}
          />
        )}
      </WithCardWidth>
    ),
  ),
];

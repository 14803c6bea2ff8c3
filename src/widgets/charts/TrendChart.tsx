/** A history in the web chart, for the card that holds a series and its slider. */
import { memo, useMemo } from 'react';

import { ChartWebView } from './ChartWebView';
import type { Series } from './series';
import { type TrendLook, trendOption } from './trendOption';

export interface TrendChartProps extends Pick<TrendLook, 'bounds'> {
  series: Series;
  width: number;
  height?: number;
}

export const TrendChart = memo(function Trend({ series, width, height = 170, bounds }: TrendChartProps) {
  const option = useMemo(() => trendOption(series, { pieces: series.pieces, bounds }), [series, bounds]);
  return <ChartWebView option={option} width={width} height={height} testID="trend-chart" />;
});

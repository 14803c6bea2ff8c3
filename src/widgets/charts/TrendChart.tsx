/** A history in the web chart, for the card that holds a series and its slider. */
import { memo, useMemo } from 'react';

import { ChartWebView } from './ChartWebView';
import { findExtremes, type Series, downsample } from './series';
import { type TrendOptions, trendOption } from './trendOption';

export interface TrendChartProps extends Pick<TrendOptions, 'bounds'> {
  series: Series;
  width: number;
  height?: number;
}

export const TrendChart = memo(function Trend({ series, width, height = 170, bounds }: TrendChartProps) {
  const option = useMemo(() => {
    // The page draws anew at every move of a handle, and can't show more than this anyway.
    const sampledSeries = downsample(series, Math.ceil(width / 2));
    return trendOption(sampledSeries, {
      pieces: sampledSeries.pieces,
      bounds,
      mean: findExtremes(series.values)?.mean,
    });
  }, [series, width, bounds]);
  return <ChartWebView option={option} width={width} height={height} testID="trend-chart" />;
});

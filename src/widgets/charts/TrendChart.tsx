/** A line chart of a history, drawn by ECharts. It stays fast while a `ChartRangeSlider` changes the shown range. */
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
    // The chart is redrawn at every move of the slider, and can't show more samples than this anyway.
    const sampledSeries = downsample(series, Math.ceil(width / 2));
    return trendOption(sampledSeries, {
      pieces: sampledSeries.pieces,
      bounds,
      mean: findExtremes(series.values)?.mean,
      width,
    });
  }, [series, width, bounds]);
  return <ChartWebView option={option} width={width} height={height} testID="trend-chart" />;
});

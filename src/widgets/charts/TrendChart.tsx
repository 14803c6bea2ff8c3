/** A history in the web chart, for the card that holds a series and its slider. */
import { memo, useMemo } from 'react';

import { ChartWebView } from './ChartWebView';
import { extremesOf, type Series, thinned } from './series';
import { type TrendLook, trendOption } from './trendOption';

export interface TrendChartProps extends Pick<TrendLook, 'bounds'> {
  series: Series;
  width: number;
  height?: number;
}

export const TrendChart = memo(function Trend({ series, width, height = 170, bounds }: TrendChartProps) {
  const option = useMemo(() => {
    // The page draws anew at every move of a handle, and can't show more than this anyway.
    const drawn = thinned(series, Math.ceil(width / 2));
    return trendOption(drawn, { pieces: drawn.pieces, bounds, mean: extremesOf(series.values)?.mean });
  }, [series, width, bounds]);
  return <ChartWebView option={option} width={width} height={height} testID="trend-chart" />;
});

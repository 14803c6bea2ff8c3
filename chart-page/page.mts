/** What runs inside the web chart's page: the parts of ECharts that our options use, and the one chart. */
import { LineChart } from 'echarts/charts';
import {
  DataZoomInsideComponent,
  GridComponent,
  MarkLineComponent,
  MarkPointComponent,
  TooltipComponent,
  VisualMapPiecewiseComponent,
} from 'echarts/components';
import { type EChartsCoreOption, init, use as register } from 'echarts/core';
import { LegacyGridContainLabel } from 'echarts/features';
import { SVGRenderer } from 'echarts/renderers';

register([
  LineChart,
  GridComponent,
  LegacyGridContainLabel,
  TooltipComponent,
  DataZoomInsideComponent,
  MarkPointComponent,
  MarkLineComponent,
  VisualMapPiecewiseComponent,
  SVGRenderer,
]);

const main = document.getElementById('main')!;
const myChart = init(main, { textStyle: { fontFamily: 'system-ui, sans-serif' } });
// The view may have no size yet when the page starts.
new ResizeObserver(() => myChart.resize()).observe(main);

/** What both platforms put into the page for its words to the app. */
interface Host {
  ReactNativeWebView?: { postMessage(text: string): void };
}

myChart.getZr().on('click', ({ offsetX, offsetY }) => {
  const at = [offsetX, offsetY];
  if (!myChart.containPixel('grid', at)) return;
  const [x, y] = myChart.convertFromPixel('grid', at);
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- the app is no window
  (window as Host).ReactNativeWebView?.postMessage(JSON.stringify({ x, y }));
});

Object.assign(window, { myChart, draw: (json: string) => myChart.setOption(JSON.parse(json) as EChartsCoreOption) });

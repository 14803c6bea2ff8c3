/** The script in the web chart's page. Registers the parts of ECharts that the app uses, and creates the chart. */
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
const fitToPage = () => myChart.resize();
// The web view may have no size yet when the page starts. Old Android web views have no `ResizeObserver`.
if ('ResizeObserver' in window) new ResizeObserver(fitToPage).observe(main);
else addEventListener('resize', fitToPage);

/** The page can send messages to the app with this object. The phone's web view and the browser's frame both add it. */
interface Host {
  ReactNativeWebView?: { postMessage(text: string): void };
}

myChart.getZr().on('click', ({ offsetX, offsetY }) => {
  const position = [offsetX, offsetY];
  if (!myChart.containPixel('grid', position)) return;
  const [x, y] = myChart.convertFromPixel('grid', position);
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- the message goes to the app, not to a window
  (window as Host).ReactNativeWebView?.postMessage(JSON.stringify({ x, y }));
});

Object.assign(window, { myChart, draw: (json: string) => myChart.setOption(JSON.parse(json) as EChartsCoreOption) });

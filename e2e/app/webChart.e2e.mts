/** Browser test of the web chart without the rest of the app. */
import { buildSync } from 'esbuild';
import { chromium } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';

import { makeChartPage } from '../../chart-page/make.js';
import { colors } from '../../src/widgets/theme';
import { findChromium } from '../chromium.mjs';

const hostScript = `
  import { createRoot } from 'react-dom/client';
  import { ChartWebView } from './src/widgets/charts/ChartWebView';
  import { trendOption } from './src/widgets/charts/trendOption';
  const root = createRoot(document.getElementById('host'));
  window.messages = [];
  const onPress = message => window.messages.push(message);
  window.show = (series, pieces) =>
    root.render(<ChartWebView option={trendOption(series, { pieces })} height={150} onPress={onPress} />);
`;

/** Opens a page that contains only a web chart. `showChart` gives it new data. */
async function openChart(viewport = { width: 600, height: 200 }) {
  makeChartPage();
  const { outputFiles } = buildSync({
    stdin: { contents: hostScript, loader: 'tsx', resolveDir: process.cwd() },
    bundle: true,
    write: false,
    jsx: 'automatic',
    alias: { 'react-native': 'react-native-web' },
    define: { 'process.env.NODE_ENV': '"production"', global: 'window' },
  });
  const browser = await chromium.launch({ executablePath: findChromium() });
  onTestFinished(() => browser.close());
  const page = await browser.newPage({ viewport });
  const errors: unknown[] = [];
  page.on('pageerror', error => errors.push(error));
  const chart = page.frameLocator('iframe');
  return {
    page,
    errors,
    chart,
    load: async () => {
      await page.setContent('<div id="host"></div>');
      await page.evaluate(outputFiles[0]!.text);
    },
    showChart: (labels: string[], values: number[], pieces: object[] = []) =>
      page.evaluate(`show(${JSON.stringify({ labels, values })}, ${JSON.stringify(pieces)})`),
    waitForText: (text: string) => chart.getByText(text, { exact: true }).first().waitFor(),
  };
}

test('the web chart shows new data without reloading its page, and does not run HTML in labels', async () => {
  const { page, errors, chart, load, showChart, waitForText } = await openChart();
  await load();

  await showChart(['one', 'two', 'three'], [20.25, 26.75, 21.1], [{ lte: 3, color: 'green' }]);
  for (const text of ['two', '26.75', '20.25', '22.7']) await waitForText(text);
  // This variable disappears if the chart's page is reloaded. The script in `hostileText` would change it.
  await page.frames()[1]!.evaluate('window.isUntouched = true');
  await page.mouse.click(300, 80);
  await page.mouse.click(5, 5);
  await page.frames()[1]!.evaluate(`for (const text of ['no JSON', '[1]']) ReactNativeWebView.postMessage(text)`);
  expect(await page.evaluate('messages')).toEqual([{ x: 1, y: expect.closeTo(24, 0) }, [1]]);

  const hostileText = `"'\\</script><script>isUntouched=false</script>`;
  const pieces = [
    { lte: 1, color: 'green' },
    { gt: 1, lte: 3, color: 'red' },
  ];
  await showChart([hostileText, 'b', 'c'], [-3.25, 8.75, 1], pieces);
  for (const text of [hostileText, '8.75', '-3.25']) await waitForText(text);
  expect(await chart.getByText('26.75').count()).toBe(0);
  expect(await chart.locator(`stop[stop-color="${colors.bad}"]`).count()).toBeGreaterThan(0);

  const gaps = [2, 3].map(index => ({ index, missingCount: 5 }));
  const series = { labels: ['a', 'b', 'c', 'd', 'e', 'f'], values: [1, 4, 2, 3, 5, 1], gaps };
  await page.evaluate(`show(${JSON.stringify(series)})`);
  await waitForText('f');
  // The sample between the two gaps is a part of its own.
  const paths = await chart.locator('path[fill=none]').evaluateAll(all => all.map(path => path.getAttribute('d')!));
  expect(paths.map(path => path.match(/M/g)!.length)).toContain(3);

  await page.setViewportSize({ width: 280, height: 200 });
  const times = Array.from({ length: 200 }, (_, n) => `2026/12/23 09:27:${n}`);
  await showChart(times, Array<number>(200).fill(8.75), []);
  for (const time of [times[0]!, times[199]!]) await waitForText(time);

  await showChart([], [], []);
  await chart.getByText('8.75').waitFor({ state: 'detached' });
  expect([await page.frames()[1]!.evaluate('window.isUntouched'), errors]).toEqual([true, []]);
});

test('if the phone has ended the process of a web chart, a new web view draws it again, up to three times a minute', async () => {
  const { page, errors, load, showChart, waitForText } = await openChart();
  await load();
  await showChart(['one', 'two'], [20.25, 26.75]);
  const endProcess = async () => {
    await waitForText('26.75');
    await page.evaluate(`frames[0].dispatchEvent(new Event('renderprocessgone'))`);
  };
  for (let n = 0; n < 4; n++) await endProcess();
  await page.waitForTimeout(500);
  expect([page.frames().length, errors]).toEqual([1, []]);
});

test('an old web view without `ResizeObserver` shows a web chart that had no size at first', async () => {
  const { page, errors, load, showChart, waitForText } = await openChart();
  await page.addInitScript(`if (window !== top) delete window.ResizeObserver`);
  await load();
  await page.addStyleTag({ content: '#host { width: 0 }' });
  await showChart(['one', 'two'], [20.25, 26.75]);
  await page.frames()[1]?.waitForFunction('window.myChart');
  await page.addStyleTag({ content: '#host { width: 400px }' });
  await waitForText('26.75');
  expect(errors).toEqual([]);
});

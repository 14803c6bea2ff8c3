import { observable, runInAction } from 'mobx';
import { beforeEach, expect, test, vi } from 'vitest';

import { wenDuData01Storage } from '../../../shell/storage';
import { getLocalData, piecesOf } from './chartCache';
import { logTime } from './samples';
import { type CachePlan, StorageChartHistory } from './StorageChartHistory';

const at = (day: number, hours = 0, minutes = 0) => new Date(2024, 2, day, hours, minutes).getTime() / 1000;
const logged = (seconds: number, wd: unknown, wk: unknown = 0) => ({ __time__: String(seconds), wd, wk });
const store = (data: unknown) => wenDuData01Storage.save({ key: 'wenDuData01D1', data });
const cached = async () => (await getLocalData('D1')).map(({ dataValue }) => dataValue);

beforeEach(async () => {
  vi.useFakeTimers({ now: at(10, 15) * 1000, toFake: ['Date'] });
  await store([]);
});

/** One opening, whose pages are these; a page that is an error gets no answer. */
function opening(pages: unknown[], plan: Partial<CachePlan> = {}) {
  const asked: string[] = [];
  vi.stubGlobal('fetch', async (address: string) => {
    const query = new URL(address, 'http://desk').searchParams;
    asked.push(['from', 'to', 'offset', 'reverse'].map(key => query.get(key)).join(' '));
    const page = pages.shift() ?? [];
    if (page instanceof Error) throw page;
    return new Response(JSON.stringify(page));
  });
  const screen = { isOpen: true, own: (end: () => void) => end };
  const history = new StorageChartHistory(screen, { businessId: 'D1', macAddress: 'A4:C1' }, { days: 7, ...plan });
  return { screen, asked, window: history.window, done: history.chaXunShuJu() };
}

test('the first opening asks for the whole window, the second only for what is newer', async () => {
  const first = opening([[logged(at(9, 10, 5), '21.5'), logged(at(9, 10, 2), 'none')], [logged(at(9, 10), 20)]]);
  await first.done;
  expect(first.asked).toEqual([0, 100, 200].map(offset => `${at(3)} ${at(10, 15)} ${offset} true`));
  expect(first.window.state.chart).toEqual({ labels: ['3/9 10:00:00', '3/9 10:05:00'], values: [20, 21.5] });
  const second = opening([[logged(at(10), 22)]]);
  await second.done;
  expect(second.asked[0]).toBe(`${at(9, 10, 5) + 1} ${at(10, 15)} 0 true`);
  expect(await cached()).toEqual([20, '21.5', 22]);
});

test.each([
  ['no answer', new Error('cut'), true, ['Error: cut']],
  ['a refusal', { errorCode: 'SignatureNotMatch' }, true, []],
  ['no answer behind a closed screen', new Error('cut'), false, []],
])('a run that ends in %s leaves no hole', async (_, page, isOpen, told) => {
  const errors: string[] = [];
  const broken = opening([[logged(at(9), 21)], page], { failed: error => errors.push(error) });
  broken.screen.isOpen = isOpen;
  await broken.done;
  expect([broken.window.state.chart.values, errors]).toEqual([isOpen ? [21] : [], told]);
  const next = opening([[logged(at(9), 21)], [logged(at(8), 20)]]);
  next.screen.isOpen = false;
  await next.done;
  expect([next.asked[0]!.split(' ')[0], await cached()]).toEqual([String(at(3)), [20, 21]]);
});

test.each([
  ['are drawn once more and then dropped', [[logged(at(9), 3)]], [1, 2, 3], [3]],
  ['go, but for the newest', [], [1, 2], [2]],
])('entries from before the window %s', async (_, pages, drawn, kept) => {
  await store([null, ...[1, 2].map(day => ({ time: logTime(at(day)), dataValue: day }))]);
  const { window, done } = opening(pages);
  await done;
  expect([window.state.chart.values, await cached()]).toEqual([drawn, kept]);
});

test('the chart follows a unit that is told late, and the cache stays in °C', async () => {
  const fahrenheit = observable.box(false);
  const { window, done } = opening([[logged(at(9), '25')]], { inFahrenheit: () => fahrenheit.get() });
  await done;
  runInAction(() => fahrenheit.set(true));
  expect([window.state.chart.values, await cached()]).toEqual([[77], ['25']]);
});

test.each([
  [[0, 0, 0, 1, 1, 0], '-4 red, 4-6 green'],
  [[1, 1, 1, 0, 0, 0], '-4 green, 4-6 red'],
  [[1, 1, 1, 0], '-4 green'],
  [[undefined, undefined], ''],
] as const)('the statuses %j make the ranges %s', (statuses, ranges) => {
  const pieces = piecesOf(statuses.map(status => ({ status })));
  expect(pieces.map(({ gt = '', lte, color }) => `${gt}-${lte} ${color}`).join(', ')).toBe(ranges);
});

test('each sample keeps its colour in any window, also after a cut', async () => {
  const records = [0, 0, '0', '1', 1, 1, 1, 1].map((wk, n) => logged(at(9, n), n, wk)).reverse();
  const { window, done } = opening([records], { coloured: true });
  await done;
  const coloured = () => {
    const { values, pieces } = window.state.chart;
    return values.map((value, n) => `${value}${pieces?.find(({ gt = -1, lte }) => gt < n && n <= lte)?.color[0]}`);
  };
  expect(window.state.chart.labels[0]).toBe('2024/3/9 00:00:00');
  window.slide([2, 6]);
  expect(coloured()).toEqual(['2g', '3g', '4g', '5r', '6r']);
  window.cut();
  window.slide([3, 4]);
  expect(coloured()).toEqual(['5r', '6r']);
});

test('a window without its right end drops that sample at a cut', async () => {
  const { window, done } = opening([[3, 2, 1].map(n => logged(at(9, n), n))], { withoutRightEnd: true });
  await done;
  window.cut();
  expect([window.state.chart.values, window.state.riZhiData.values]).toEqual([
    [1, 2, 3],
    [1, 2],
  ]);
});

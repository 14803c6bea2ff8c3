import { observable, observe, runInAction } from 'mobx';
import { beforeEach, expect, test, vi } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { wenDuData01Storage } from '../../../shell/storage';
import { openScreen } from '../../../testing/mocks';
import { getLocalData, createColourPieces } from './chartCache';
import { formatLogTime } from './samples';
import { type StorageChartHistoryOptions, StorageChartHistory } from './StorageChartHistory';

const unixTime = (day: number, hours = 0, minutes = 0) => new Date(2024, 2, day, hours, minutes).getTime() / 1000;
const logRecord = (seconds: number, wd: unknown, wk: unknown = 0) => ({ __time__: String(seconds), wd, wk });
const saveToCache = (data: unknown) => wenDuData01Storage.save({ key: 'wenDuData01D1', data, expires: null });
const loadCachedValues = async () => (await getLocalData('D1')).entries.map(({ dataValue }) => dataValue);

beforeEach(async () => {
  vi.useFakeTimers({ now: unixTime(10, 15) * 1000, toFake: ['Date'] });
  await saveToCache([]);
});

/** Opens the history of a device whose log has these pages. The request for a page that is an `Error` fails. */
function openHistory(pages: unknown[], options: Partial<StorageChartHistoryOptions> = {}) {
  const queries: string[] = [];
  vi.stubGlobal('fetch', async (address: string) => {
    const query = new URL(address, 'http://localhost').searchParams;
    queries.push(['from', 'to', 'offset', 'reverse'].map(key => query.get(key)).join(' '));
    const page = pages.shift() ?? [];
    if (page instanceof Error) throw page;
    return new Response(JSON.stringify(page));
  });
  const screen = openScreen(class extends Screen {}, {});
  const history = new StorageChartHistory(screen, { businessId: 'D1', macAddress: 'A4:C1' }, { days: 7, ...options });
  return { screen, queries, window: history.window, done: history.chaXunShuJu() };
}

test('loads the whole period at first, and later only newer samples', async () => {
  const first = openHistory([
    [logRecord(unixTime(9, 10, 5), '21.5'), logRecord(unixTime(9, 10, 2), 'none')],
    [logRecord(unixTime(9, 10), 20)],
  ]);
  await first.done;
  expect(first.queries).toEqual([0, 100, 200].map(offset => `${unixTime(3)} ${unixTime(10, 15)} ${offset} true`));
  expect(first.window.state.chart).toMatchObject({ labels: ['3/9 10:00:00', '3/9 10:05:00'], values: [20, 21.5] });
  const second = openHistory([[logRecord(unixTime(10), 22)]]);
  await second.done;
  expect(second.queries[0]).toBe(`${unixTime(9, 10, 5) + 1} ${unixTime(10, 15)} 0 true`);
  expect(await loadCachedValues()).toEqual([20, '21.5', 22]);
});

test('after a night in the background, loads the samples of the night, and the slider stays; after a short time, nothing', async () => {
  const pages = [[logRecord(unixTime(10, 14), 20), logRecord(unixTime(10, 13), 19)], []];
  const { queries, window, done } = openHistory(pages);
  await done;
  window.selectRange([1, 1]);
  const loadingStates: boolean[] = [];
  observe(window.state, ({ name, object }) => {
    if (/^load/.test(String(name))) loadingStates.push(object.loadLocalData || object.loadCloudData);
  });
  queries.length = 0;
  vi.setSystemTime(unixTime(10, 15, 9) * 1000);
  emit('mqttChongLian');
  pages.push([logRecord(unixTime(11, 6), 21)]);
  vi.setSystemTime(unixTime(11, 7) * 1000);
  emit('mqttChongLian');
  await vi.waitFor(() => expect(window.state.chart.values).toEqual([20, 21]));
  expect(queries[0]).toBe(`${unixTime(10, 14) + 1} ${unixTime(11, 7)} 0 true`);
  expect([loadingStates, window.state.logMultiSliderValue]).toEqual([[], [1, 2]]);
});

test.each([
  ['no answer', new Error('cut'), true, ['网络错误']],
  ['a refusal', { errorCode: 'SignatureNotMatch' }, true, []],
  ['no answer after the screen has closed', new Error('cut'), false, []],
])('leaves no gap in the cache if loading ends with %s', async (_, page, isOpen, expectedErrors) => {
  const errors: string[] = [];
  const brokenRun = openHistory([[logRecord(unixTime(9), 21)], page], { onError: error => errors.push(error) });
  if (!isOpen) brokenRun.screen.unmount();
  await brokenRun.done;
  expect([brokenRun.window.state.chart.values, errors]).toEqual([isOpen ? [21] : [], expectedErrors]);
  const nextRun = openHistory([[logRecord(unixTime(9), 21)], [logRecord(unixTime(8), 20)]]);
  nextRun.screen.unmount();
  await nextRun.done;
  expect([nextRun.queries[0]!.split(' ')[0], await loadCachedValues()]).toEqual([String(unixTime(3)), [20, 21]]);
});

test.each([
  ['are drawn once more and then removed', [[logRecord(unixTime(9), 3)]], [1, 2, 3], [3]],
  ['are removed, except the newest', [], [1, 2], [2]],
])('cached samples from before the period %s', async (_, pages, expectedChart, expectedCache) => {
  await saveToCache([null, ...[1, 2].map(day => ({ time: formatLogTime(unixTime(day)), dataValue: day }))]);
  const { window, done } = openHistory(pages);
  await done;
  expect([window.state.chart.values, await loadCachedValues()]).toEqual([expectedChart, expectedCache]);
});

/** The text for a time in a time zone that is seven hours ahead. */
const formatTimeInShanghai = (seconds: number) => formatLogTime(seconds + 7 * 3600);

test('after a flight, shows the cached samples in the new time zone, and continues after the newest', async () => {
  const [cachedTime, newTime] = [unixTime(9, 10), unixTime(9, 11)];
  await saveToCache([{ time: formatTimeInShanghai(cachedTime), timeStemp: cachedTime, dataValue: 20 }]);
  const { queries, window, done } = openHistory([[logRecord(newTime, 21)]]);
  await done;
  expect(queries[0]).toBe(`${cachedTime + 1} ${unixTime(10, 15)} 0 true`);
  expect(window.state.chart.labels).toEqual(['3/9 10:00:00', '3/9 11:00:00']);
});

test('loads the whole period again if an older version of the app has cached only local times', async () => {
  const times = [unixTime(9, 10), unixTime(9, 11)] as const;
  await saveToCache(times.map(time => ({ time: formatTimeInShanghai(time), dataValue: 20 })));
  const { queries, window, done } = openHistory([times.map(time => logRecord(time, 20)).reverse()]);
  await done;
  expect(queries[0]).toBe(`${unixTime(3)} ${unixTime(10, 15)} 0 true`);
  expect(window.state.chart.labels).toEqual(['3/9 10:00:00', '3/9 11:00:00']);
});

test('keeps the samples of an older version of the app if the log has no others', async () => {
  await saveToCache([{ time: formatLogTime(unixTime(9)), dataValue: 20 }]);
  await openHistory([]).done;
  const { queries, window, done } = openHistory([]);
  await done;
  expect([window.state.chart.values, queries[0]!.split(' ')[0]]).toEqual([[20], String(unixTime(9) + 1)]);
});

test('converts the chart when the unit is reported late, and keeps the cache in °C', async () => {
  const fahrenheit = observable.box(false);
  const { window, done } = openHistory([[logRecord(unixTime(9), '25')]], { usesFahrenheit: () => fahrenheit.get() });
  await done;
  runInAction(() => fahrenheit.set(true));
  expect([window.state.chart.values, await loadCachedValues()]).toEqual([[77], ['25']]);
});

test.each([
  [[0, 0, 0, 1, 1, 0], '-4 red, 4-6 green'],
  [[1, 1, 1, 0, 0, 0], '-4 green, 4-6 red'],
  [[1, 1, 1, 0], '-4 green'],
  [[undefined, undefined], ''],
] as const)('the statuses %j give the color ranges %s', (statuses, ranges) => {
  const pieces = createColourPieces(statuses.map(status => ({ status })));
  expect(pieces.map(({ gt = '', lte, color }) => `${gt}-${lte} ${color}`).join(', ')).toBe(ranges);
});

test('each sample keeps its color in any selection, also after cropping', async () => {
  const records = [0, 0, '0', '1', 1, 1, 1, 1].map((wk, n) => logRecord(unixTime(9, n), n, wk)).reverse();
  const { window, done } = openHistory([records], { colouredByState: true });
  await done;
  const colouredValues = () => {
    const { values, pieces } = window.state.chart;
    return values.map((value, n) => {
      const piece = pieces?.find(({ gt = -1, lte }) => gt < n && n <= lte);
      return `${value}${piece?.color[0]}`;
    });
  };
  expect(window.state.chart.labels[0]).toBe('2024/3/9 00:00:00');
  window.selectRange([2, 6]);
  expect(colouredValues()).toEqual(['2g', '3g', '4g', '5r', '6r']);
  window.cropToSelection();
  window.selectRange([3, 4]);
  expect(colouredValues()).toEqual(['5r', '6r']);
});

test('cropping removes the sample under the right handle if the selection excludes it', async () => {
  const { window, done } = openHistory([[3, 2, 1].map(n => logRecord(unixTime(9, n), n))], { excludesRightEnd: true });
  await done;
  window.cropToSelection();
  expect([window.state.chart.values, window.state.riZhiData.values]).toEqual([
    [1, 2, 3],
    [1, 2],
  ]);
});

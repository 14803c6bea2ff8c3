import { observable, runInAction } from 'mobx';
import { describe, expect, test } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import type { Sample, SampleRow } from '../../../shell/temperatureLog';
import { openScreen } from '../../../testing/mocks';
import { ChartWindow } from './ChartWindow';
import type { LogEnd, LogQuery, LogRecord } from './cloudLog';
import { doSample, findGaps, formatLogTime, toWholeFahrenheit } from './samples';
import { SqliteChartHistory } from './SqliteChartHistory';

const now = new Date(2024, 2, 7, 9, 5).getTime() / 1000;
const row = (time_stemp: number, data_value: number): SampleRow => ({
  time: formatLogTime(time_stemp),
  data_value,
  time_stemp,
});
/** A page with one record, which was logged this many minutes ago. */
const createPage = (minutes: number, wd: unknown): LogRecord[] => [{ __time__: String(now - 60 * minutes), wd }];
const waitForRun = () => new Promise(resolve => setTimeout(resolve));

/** A history whose requests wait until the test calls `answerPage`. */
function setUp(stored: SampleRow[] = []) {
  const screen = openScreen(class extends Screen {}, {});
  const phone = { isStorageFull: false, clock: now, queries: [] as LogQuery[] };
  const fahrenheit = observable.box(false);
  const pendingPages: ((page: LogRecord[] | LogEnd) => void)[] = [];
  const history = new SqliteChartHistory(screen, { businessId: 'D1', macAddress: 'A4:C1' }, () => fahrenheit.get(), {
    now: () => phone.clock * 1000,
    async readLogPages(query, onPage, shouldContinue) {
      while (shouldContinue()) {
        phone.queries.push(query);
        const page = await new Promise<LogRecord[] | LogEnd>(resolve => pendingPages.push(resolve));
        if (!Array.isArray(page)) return page;
        await onPage(page);
      }
      return { kind: 'stopped' };
    },
    store: {
      queryTemperatureByRange: async (_device, _topic, from) => stored.filter(sample => sample.time_stemp >= from),
      async batchInsertTemperature(_device, _topic, samples: readonly Sample[]) {
        if (phone.isStorageFull) throw new Error('full');
        stored.push(...samples.map(sample => row(sample.timeStemp, sample.dataValue)));
        return true;
      },
    },
  });
  const { state } = history.window;
  return {
    screen,
    phone,
    history,
    fahrenheit,
    run() {
      void history.chaXunShuJu();
      return waitForRun();
    },
    /** Answers the oldest request that is waiting. */
    answerPage(page: LogRecord[] | LogEnd) {
      const answer = pendingPages.shift()!;
      answer(page);
      return waitForRun();
    },
    /** The values in the chart, under the slider and in the phone's database. */
    shownValues: () =>
      [state.chart.values, state.riZhiData.values, stored.map(sample => sample.data_value)].map(String),
  };
}

describe('the 72-hour history', () => {
  test('draws the stored samples, loads newer ones, and stores and draws them after every second page', async () => {
    // The stored text is in the time zone in which the phone was before.
    const storedRow = { ...row(now - 600, 1), time: '2024/3/6 19:55:00' };
    const { phone, history, run, answerPage, shownValues } = setUp([row(now - 259_201, 9), storedRow]);
    await run();
    expect(history.window.state).toMatchObject({ loadLocalData: false, chart: { labels: ['3/7 08:55:00'] } });
    expect(phone.queries).toMatchObject([{ topic: 'WSD', from: now - 600, to: now, line: 100, reverse: false }]);
    await answerPage([...createPage(10, '1'), ...createPage(9, '2')]);
    expect(shownValues()).toEqual(['1', '1,2', '9,1']);
    await answerPage([...createPage(8, 'x'), ...createPage(7, null), { wd: 5 }]);
    expect(shownValues()).toEqual(['1,2', '1,2', '9,1,1,2']);
    await answerPage(createPage(6, 3));
    await answerPage({ kind: 'refused', answer: {} });
    expect(shownValues()).toEqual(['1,2,3', '1,2,3', '9,1,1,2,3']);
  });

  test('can be cropped and restored while a page is loading', async () => {
    const { history, run, shownValues } = setUp([row(now - 600, 1), row(now - 500, 2)]);
    await run();
    history.window.selectRange([1, 1]);
    history.window.cropToSelection();
    history.window.restoreFullSeries();
    expect(shownValues()).toEqual(['1,2', '1,2', '1,2']);
  });

  test('a selected period stays selected while more samples are loaded, and when all are loaded again', async () => {
    const { history, fahrenheit, run, answerPage, shownValues } = setUp([row(now - 600, 1), row(now - 500, 2)]);
    const { window } = history;
    await run();
    window.selectRange([1, 1]);
    await answerPage(createPage(8, 3));
    await answerPage(createPage(7, 4));
    // The right handle was at the end of the slider, so it stays there.
    expect([shownValues()[0], window.state.logMultiSliderValue]).toEqual(['2,3,4', [1, 3]]);
    window.selectRange([1, 2]);
    window.cropToSelection();
    window.selectRange([1, 1]);
    await answerPage({ kind: 'end' });
    runInAction(() => fahrenheit.set(true));
    void history.chaXunShuJu();
    expect(window.state.loadLocalData).toBe(false);
    await waitForRun();
    await answerPage(createPage(6, 5));
    await answerPage({ kind: 'end' });
    expect([...shownValues(), window.state.logMultiSliderValue]).toEqual(['37', '36,37', '1,2,3,4,5', [1, 1]]);
    window.restoreFullSeries();
    expect(shownValues()[0]).toBe('34,36,37,39,41');
  });

  test('stops while another screen covers it, and then continues after the stored samples', async () => {
    const { screen, phone, run, answerPage, shownValues } = setUp();
    await run();
    for (const value of [1, 2]) await answerPage(createPage(10 - value, value));
    screen.navigation.setCovered(true);
    await answerPage(createPage(7, 3));
    expect(shownValues()).toEqual(['1,2', '1,2,3', '1,2']);
    phone.clock = now + 99;
    screen.navigation.setCovered(false);
    await waitForRun();
    const ranges = phone.queries.map(({ from, to }) => [now - from, now - to]);
    expect(ranges).toEqual([...Array.from({ length: 3 }, () => [259_200, 0]), [480, -99]]);
  });

  test('a new call ends the previous one, and after a failed write all pages are drawn but none is stored', async () => {
    const { phone, run, answerPage, shownValues } = setUp();
    await run();
    await run();
    await answerPage(createPage(9, 7));
    expect([phone.queries.length, ...shownValues()]).toEqual([2, '', '', '']);
    phone.isStorageFull = true;
    for (const value of [1, 2]) await answerPage(createPage(10 - value, value));
    phone.isStorageFull = false;
    for (const value of [3, 4]) await answerPage(createPage(10 - value, value));
    await answerPage({ kind: 'end' });
    expect([phone.queries.length, ...shownValues()]).toEqual([6, '1,2,3,4', '1,2,3,4', '']);
  });

  test('converts the chart when the unit is reported after loading', async () => {
    const { fahrenheit, run, answerPage, shownValues } = setUp([row(now - 600, 21.5), row(now - 500, 22.5)]);
    await run();
    await answerPage({ kind: 'end' });
    runInAction(() => fahrenheit.set(true));
    expect(shownValues()).toEqual(['71,73', '71,73', '21.5,22.5']);
    expect([-22.5, -17.9].map(toWholeFahrenheit)).toEqual([-9, 0]);
  });
});

test.each([
  ['0:5 1:3 2:9 3:3 4:9', '1:3 2:9'],
  ['0:5 10:7 20:3 21:4 45:6', '10:7 20:3 21:4 45:6'],
  ['0:5 20:5 21:5', '0:5 21:5'],
])('thins the samples %s to %s', (samples, expectedSamples) => {
  const rows = samples.split(' ').map(sample => {
    const [time = 0, value = 0] = sample.split(':').map(Number);
    return row(time, value);
  });
  expect(
    doSample(rows)
      .map(({ time_stemp, data_value }) => `${time_stemp}:${data_value}`)
      .join(' '),
  ).toBe(expectedSamples);
});

test.each([
  ['a night without Wi-Fi', [60, 60, 60, 28_800, 60, 60], [4]],
  ['a single sample between two outages', [60, 60, 60, 9000, 9000, 60, 60, 60], [4, 5]],
  ['one missing sample', [300, 300, 600, 300], []],
  ['a longer upload interval, chosen by the user', [60, 60, 60, 3600, 3600, 3600], []],
  ['thinned samples, which are not evenly spaced', [1, 21, 2, 38, 1, 20], []],
  ['only two samples', [3600], []],
])('finds the gaps in a history: %s', (_, intervals, expectedGaps) => {
  let time = now;
  const gaps = findGaps([now, ...intervals.map(interval => (time += interval))]);
  expect(gaps.map(({ index }) => index)).toEqual(expectedGaps);
});

test('the selection includes both ends, cropping keeps them, and restoring shows the full series', () => {
  const window = new ChartWindow();
  const shownValues = () =>
    [window.state.chart.values, window.state.riZhiData.values, window.state.logMultiSliderValue].map(String);
  window.cropToSelection();
  expect(shownValues()).toEqual(['', '', '0,1']);
  window.setFullSeries({ labels: ['a', 'b', 'c', 'd'], values: [5, 6, 7, 8] });
  window.selectRange([1, 2]);
  window.cropToSelection();
  window.cropToSelection();
  expect(shownValues()).toEqual(['6,7', '6,7', '0,1']);
  window.restoreFullSeries();
  expect(shownValues()).toEqual(['5,6,7,8', '5,6,7,8', '0,3']);
});

import { observable, runInAction } from 'mobx';
import { describe, expect, test } from 'vitest';

import type { Sample, SampleRow } from '../../../shell/temperatureLog';
import { ChartWindow } from './ChartWindow';
import type { LogEnd, LogQuery, LogRecord } from './cloudLog';
import { doSample, formatLogTime, toWholeFahrenheit } from './samples';
import { SqliteChartHistory } from './SqliteChartHistory';

const now = new Date(2024, 2, 7, 9, 5).getTime() / 1000;
const row = (time_stemp: number, data_value: number): SampleRow => ({
  time: formatLogTime(time_stemp),
  data_value,
  time_stemp,
});
/** A page of one record, logged so many minutes ago. */
const createPage = (minutes: number, wd: unknown): LogRecord[] => [{ __time__: String(now - 60 * minutes), wd }];
const waitForRun = () => new Promise(resolve => setTimeout(resolve));

/** A history whose pages come when the test gives them. */
function setUp(stored: SampleRow[] = []) {
  const screen = { isOpen: true, inFront: true, full: false, clock: now, asked: [] as LogQuery[] };
  const fahrenheit = observable.box(false);
  const pendingPages: ((page: LogRecord[] | LogEnd) => void)[] = [];
  const history = new SqliteChartHistory(
    Object.assign(screen, { addCleanup: (end: () => void) => end, navigation: { isFocused: () => screen.inFront } }),
    { businessId: 'D1', macAddress: 'A4:C1' },
    () => fahrenheit.get(),
    {
      now: () => screen.clock * 1000,
      async readLog(query, onPage, shouldContinue) {
        while (shouldContinue()) {
          screen.asked.push(query);
          const page = await new Promise<LogRecord[] | LogEnd>(resolve => pendingPages.push(resolve));
          if (!Array.isArray(page)) return page;
          await onPage(page);
        }
        return { kind: 'stopped' };
      },
      store: {
        queryTemperatureByRange: async (_device, _topic, from) => stored.filter(held => held.time_stemp >= from),
        async batchInsertTemperature(_device, _topic, samples: readonly Sample[]) {
          if (screen.full) throw new Error('full');
          stored.push(...samples.map(sample => row(sample.timeStemp, sample.dataValue)));
          return true;
        },
      },
    },
  );
  const { state } = history.window;
  return {
    screen,
    history,
    fahrenheit,
    run: () => (void history.chaXunShuJu(), waitForRun()),
    answerPage: (page: LogRecord[] | LogEnd) => (pendingPages.shift()!(page), waitForRun()),
    /** The chart, the slider and the phone's log. */
    shownValues: () => [state.chart.values, state.riZhiData.values, stored.map(held => held.data_value)].map(String),
  };
}

describe('the 72-hour history', () => {
  test('draws what is held, asks for what is newer, and draws and stores every second page', async () => {
    const { screen, history, run, answerPage, shownValues } = setUp([row(now - 259_201, 9), row(now - 600, 1)]);
    await run();
    expect(history.window.state).toMatchObject({ loadLocalData: false, chart: { labels: ['3/7 08:55:00'] } });
    expect(screen.asked).toMatchObject([{ topic: 'WSD', from: now - 600, to: now, line: 100, reverse: false }]);
    await answerPage([...createPage(10, '1'), ...createPage(9, '2')]);
    expect(shownValues()).toEqual(['1', '1,2', '9,1']);
    await answerPage([...createPage(8, 'x'), ...createPage(7, null), { wd: 5 }]);
    expect(shownValues()).toEqual(['1,2', '1,2', '9,1,1,2']);
    await answerPage(createPage(6, 3));
    await answerPage({ kind: 'refused', answer: {} });
    expect(shownValues()).toEqual(['1,2,3', '1,2,3', '9,1,1,2,3']);
  });

  test('can be cut and restored while a page hangs', async () => {
    const { history, run, shownValues } = setUp([row(now - 600, 1), row(now - 500, 2)]);
    await run();
    history.window.selectRange([1, 1]);
    history.window.cropToSelection();
    history.window.restore();
    expect(shownValues()).toEqual(['1,2', '1,2', '1,2']);
  });

  test('stops under another screen, and the next run goes on from what is stored up to the opening', async () => {
    const { screen, run, answerPage, shownValues } = setUp();
    await run();
    for (const value of [1, 2]) await answerPage(createPage(10 - value, value));
    screen.inFront = false;
    await answerPage(createPage(7, 3));
    expect(shownValues()).toEqual(['1,2', '1,2,3', '1,2']);
    Object.assign(screen, { inFront: true, clock: now + 99 });
    await run();
    const ranges = screen.asked.map(({ from, to }) => [now - from, now - to]);
    expect(ranges).toEqual([...Array.from({ length: 3 }, () => [259_200, 0]), [480, 0]]);
  });

  test('a newer run ends the older one; a phone that can store nothing draws all pages, and keeps no hole', async () => {
    const { screen, run, answerPage, shownValues } = setUp();
    await run();
    await run();
    await answerPage(createPage(9, 7));
    expect([screen.asked.length, ...shownValues()]).toEqual([2, '', '', '']);
    screen.full = true;
    for (const value of [1, 2]) await answerPage(createPage(10 - value, value));
    screen.full = false;
    for (const value of [3, 4]) await answerPage(createPage(10 - value, value));
    await answerPage({ kind: 'end' });
    expect([screen.asked.length, ...shownValues()]).toEqual([6, '1,2,3,4', '1,2,3,4', '']);
  });

  test('follows a unit that is heard after the run', async () => {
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
])('samples %s are thinned to %s', (samples, expectedSamples) => {
  const rows = samples.split(' ').map(text => row(...(text.split(':').map(Number) as [number, number])));
  expect(
    doSample(rows)
      .map(({ time_stemp, data_value }) => `${time_stemp}:${data_value}`)
      .join(' '),
  ).toBe(expectedSamples);
});

test('a window shows both its ends; a cut keeps them, and restoring brings back the whole', () => {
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
  window.restore();
  expect(shownValues()).toEqual(['5,6,7,8', '5,6,7,8', '0,3']);
});

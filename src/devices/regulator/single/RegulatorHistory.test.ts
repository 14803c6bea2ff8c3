/*
 * Checks which log topic the history chart loads, which period it shows and when it loads at all.
 * `open` connects a `RegulatorHistory` to a bare screen, a fake cloud log and a unit that a test
 * can change, and starts `danWeiQueRen`. The tests then move the fake clock and compare chart,
 * chips or requests. An entry's value is its age in hours, so [40, 30, 2] also tells which samples
 * are drawn.
 */
import { observable, runInAction } from 'mobx';
import { beforeEach, expect, test, vi } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { wenDuData01Storage } from '../../../shell/storage';
import { TemperatureLogDb } from '../../../shell/temperatureLog';
import { type BackEndRequest, openScreen, mockBackEnd } from '../../../testing/mocks';
import { advanceTime, flushPromises } from '../../../testing/time';
import type { DeviceRecord } from '../../record';
import { RegulatorHistory } from './RegulatorHistory';

const now = new Date(2024, 2, 7, 9, 5).getTime() / 1000;
/**
 * Must equal the key that `RegulatorHistory` builds from the `businessId` in `open`. Otherwise a
 * chip stored by one test would still be selected in the next.
 */
const key = 'wenDuDataCheckK8002b1';
/** Creates an entry whose value is its age in hours. */
const createLogEntry = (hours: number) => ({ __time__: now - hours * 3600, wd: String(hours) });

let storedValues: number[];
beforeEach(async () => {
  await wenDuData01Storage.remove({ key });
  vi.useFakeTimers({ now: now * 1000 });
  storedValues = [];
  vi.spyOn(TemperatureLogDb, 'queryTemperatureByRange').mockResolvedValue([]);
  vi.spyOn(TemperatureLogDb, 'batchInsertTemperature').mockImplementation(async (_device, _topic, rows) => {
    storedValues.push(...rows.map(({ dataValue }) => dataValue));
    return true;
  });
});

/** `log` contains the ages of the log entries in hours, by topic. */
function open(unit: string | undefined, log: Record<string, number[]>, onPage?: () => void) {
  const { requests } = mockBackEnd({
    '/logstores/wenshidu': ({ query }: BackEndRequest) => {
      // Entries exist at offset 0 alone, so that paging ends. List the ages from old to new,
      // because a reversed query takes the last entry as the newest.
      const entries = query.offset === '0' ? (log[query.topic!] ?? []).map(createLogEntry) : [];
      onPage?.();
      return query.reverse === 'true' ? entries.slice(-1) : entries;
    },
  });
  const screen = openScreen(class extends Screen {}, {});
  const reportedUnit = observable.box(unit);
  const history = new RegulatorHistory(screen, { businessId: 'b1', macAddress: 'A4' } as DeviceRecord, () =>
    reportedUnit.get(),
  );
  history.danWeiQueRen();
  return {
    screen,
    history,
    requests,
    report: (newUnit: string) => runInAction(() => reportedUnit.set(newUnit)),
    chartValues: () => history.window.state.chart.values,
    chips: () => history.state.selectDateList.map(({ day }) => day),
  };
}

// Without "%", "C" or "F", the topic with the newer entry wins: SD has one aged 2 hours, WSD one
// aged 5, so SD is drawn. A tie leaves the chart empty. For "F", 5 °C becomes 5 × 1.8 + 32 = 41.
test.each([
  ['%', { SD: [5], WSD: [2] }, [5]],
  ['C', { SD: [2], WSD: [5] }, [5]],
  ['F', { WSD: [5] }, [41]],
  [undefined, { SD: [9, 2], WSD: [5] }, [9, 2]],
  ['K', { WSD: [5] }, [5]],
  [undefined, { SD: [5], WSD: [5] }, []],
])('with the unit %s and the log %j, the chart shows %j', async (unit, log, values) => {
  const { chartValues } = open(unit, log);
  await advanceTime(10_000);
  await vi.waitFor(() => expect(chartValues()).toEqual(values));
});

test('ignores a unit that is reported too late until `danWeiQueRen` runs again, and loads nothing after the screen has closed', async () => {
  const { screen, history, requests, report } = open(undefined, {});
  await advanceTime(10_000);
  report('C');
  await advanceTime(5000);
  const from = String(new Date(2024, 2, 4).getTime() / 1000);
  // After ten seconds the poll stopped and each topic was asked for its newest entry. Both had
  // none, so no topic was chosen, and nothing was left running to notice the later "C".
  expect(requests.map(({ query }) => query)).toMatchObject(['SD', 'WSD'].map(topic => ({ topic, from, line: '1' })));
  history.danWeiQueRen();
  await advanceTime(1000);
  expect(requests.slice(2).map(({ query }) => query)).toMatchObject([{ topic: 'WSD', to: String(now + 16) }]);
  history.danWeiQueRen();
  screen.unmount();
  await advanceTime(10_000);
  expect(requests).toHaveLength(3);
});

test('a chip limits the chart until the slider moves, and is still selected the next time, and a day without samples has no chip', async () => {
  const first = open('C', { WSD: [60, 40, 30, 2] });
  await advanceTime(1000);
  // The 72h chip needs a sample aged 48 to 72 hours, here 60. The 48h chip needs one aged 24 to
  // 48, here 40, and its period starts there.
  await vi.waitFor(() => expect(first.chips()).toEqual(['72h', '48h', '24h']));
  expect(first.chartValues()).toEqual([2]);
  first.history.selectDay('48h');
  expect(first.chartValues()).toEqual([40, 30, 2]);
  first.report('F');
  expect(first.chartValues()).toEqual([104, 86, 36]);
  const loadAgain = async () => {
    vi.setSystemTime(Date.now() + 660_000);
    const { length } = first.requests;
    emit('mqttChongLian');
    await vi.waitFor(() => expect(first.requests.length).toBe(length + 2));
    await flushPromises();
    return first.chartValues();
  };
  expect(await loadAgain()).toEqual([104, 86, 36]);
  // The shown period is now no longer the one that the chip set, so the next load keeps it: 60 and
  // 40 °C, drawn as 140 and 104 °F.
  first.history.window.selectRange([0, 1]);
  expect(await loadAgain()).toEqual([140, 104]);

  const second = open('C', { WSD: [60, 2] });
  await advanceTime(1000);
  await vi.waitFor(() => expect(second.chips()).toEqual(['72h', '24h']));
  // The stored "48h" is selected although no such chip exists. No period is set then, so both
  // samples stay visible.
  expect([second.history.state.dangQianXuanZhong, second.chartValues()]).toEqual(['48h', [60, 2]]);
});

test('stores and draws the samples that were loaded before another screen covered this one, then loads the others', async () => {
  // `opened` is already assigned when this callback runs, because the first request waits for the
  // poll after one second.
  const opened = open('C', { WSD: [30, 2] }, () => opened.screen.navigation.setCovered(true));
  await advanceTime(1000);
  await vi.waitFor(() => expect(opened.chips()).toEqual(['48h', '24h']));
  opened.history.selectDay('48h');
  expect([opened.requests.length, storedValues, opened.chartValues()]).toEqual([1, [30, 2], [30, 2]]);
  opened.screen.navigation.setCovered(false);
  await vi.waitFor(() => expect(opened.requests.length).toBe(2));
});

import { observable, runInAction } from 'mobx';
import { beforeEach, expect, test, vi } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { wenDuData01Storage } from '../../../shell/storage';
import { TemperatureLogDb } from '../../../shell/temperatureLog';
import { type Asked, openScreen, testBackEnd } from '../../../testing/desk';
import type { DeviceRecord } from '../../record';
import { History } from './History';

const now = new Date(2024, 2, 7, 9, 5).getTime() / 1000;
const key = 'wenDuDataCheckK8002b1';
/** Its value says how many hours ago it was logged. */
const entry = (hours: number) => ({ __time__: now - hours * 3600, wd: String(hours) });
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

let stored: number[];
beforeEach(async () => {
  await wenDuData01Storage.remove({ key });
  vi.useFakeTimers({ now: now * 1000 });
  stored = [];
  vi.spyOn(TemperatureLogDb, 'queryTemperatureByRange').mockResolvedValue([]);
  vi.spyOn(TemperatureLogDb, 'batchInsertTemperature').mockImplementation(async (_device, _topic, rows) => {
    stored.push(...rows.map(({ dataValue }) => dataValue));
    return true;
  });
});

/** The log holds, under each topic, entries of so many hours ago. */
function open(unit: string | undefined, log: Record<string, number[]>, onPage?: () => void) {
  const { asked } = testBackEnd({
    '/logstores/wenshidu': ({ query }: Asked) => {
      const entries = query.offset === '0' ? (log[query.topic!] ?? []).map(entry) : [];
      onPage?.();
      return query.reverse === 'true' ? entries.slice(-1) : entries;
    },
  });
  const screen = openScreen(class extends Screen {}, {});
  const reported = observable.box(unit);
  const history = new History(screen, { businessId: 'b1', macAddress: 'A4' } as DeviceRecord, () => reported.get());
  history.danWeiQueRen();
  return {
    screen,
    history,
    asked,
    report: (next: string) => runInAction(() => reported.set(next)),
    drawn: () => history.window.state.chart.values,
    chips: () => history.state.selectDateList.map(({ day }) => day),
  };
}

test.each([
  ['%', { SD: [5], WSD: [2] }, [5]],
  ['C', { SD: [2], WSD: [5] }, [5]],
  ['F', { WSD: [5] }, [41]],
  [undefined, { SD: [9, 2], WSD: [5] }, [9, 2]],
  ['K', { WSD: [5] }, [5]],
  [undefined, { SD: [5], WSD: [5] }, []],
])('the unit %s and the log %j give %j', async (unit, log, values) => {
  const { drawn } = open(unit, log);
  await pass(10_000);
  await vi.waitFor(() => expect(drawn()).toEqual(values));
});

test('a unit after ten seconds starts no load until the next detection; a closed screen starts none', async () => {
  const { screen, history, asked, report } = open(undefined, {});
  await pass(10_000);
  report('C');
  await pass(5000);
  const from = String(new Date(2024, 2, 4).getTime() / 1000);
  expect(asked.map(({ query }) => query)).toMatchObject(['SD', 'WSD'].map(topic => ({ topic, from, line: '1' })));
  history.danWeiQueRen();
  await pass(1000);
  expect(asked.slice(2).map(({ query }) => query)).toMatchObject([{ topic: 'WSD', to: String(now) }]);
  history.danWeiQueRen();
  screen.end();
  await pass(10_000);
  expect(asked).toHaveLength(3);
});

test('a chip narrows the chart and is remembered; a day without samples has none', async () => {
  const first = open('C', { WSD: [60, 40, 30, 2] });
  await pass(1000);
  await vi.waitFor(() => expect(first.chips()).toEqual(['72h', '48h', '24h']));
  expect(first.drawn()).toEqual([2]);
  first.history.choose('48h');
  expect(first.drawn()).toEqual([40, 30, 2]);

  const second = open('C', { WSD: [60, 2] });
  await pass(1000);
  await vi.waitFor(() => expect(second.chips()).toEqual(['72h', '24h']));
  expect([second.history.state.dangQianXuanZhong, second.drawn()]).toEqual(['48h', [60, 2]]);
});

test('a load that another screen cuts stores and draws what has come', async () => {
  const desk = open('C', { WSD: [30, 2] }, () => desk.screen.place.cover(true));
  await pass(1000);
  await vi.waitFor(() => expect(desk.chips()).toEqual(['48h', '24h']));
  desk.history.choose('48h');
  expect([desk.asked.length, stored, desk.drawn()]).toEqual([1, [30, 2], [30, 2]]);
});

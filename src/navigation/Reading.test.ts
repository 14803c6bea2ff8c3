import { expect, test, vi } from 'vitest';

import { alerts } from '../shell/alerts';
import { emit } from '../shell/events';
import { openScreen, testBackEnd } from '../testing/desk';
import { Screen } from './Screen';

/** What the back end does with each request: an answer, an error, or nothing at all. */
type Fate = object | 'fails' | 'hangs';

function ask(fates: Fate[], endpoint = { path: '/list', alerts: true }) {
  vi.useFakeTimers();
  const { asked } = testBackEnd({
    '/list': () => {
      const fate = fates.shift() ?? {};
      if (fate === 'fails') throw new Error('offline');
      return fate === 'hangs' ? new Promise<object>(() => {}) : fate;
    },
  });
  const page = openScreen(class extends Screen {}, {});
  const heard: string[] = [];
  const read = async () => heard.push(String((await page.askToRead(endpoint, {}, () => heard.push('lost'))).result));
  return { asked, heard, read, page };
}

test('a page’s question stays asked until it is told, and only its first loss is told in an alert', async () => {
  const { asked, heard, read, page } = ask(['fails', 'fails', 'fails', { result: 1 }]);
  void read();
  await vi.advanceTimersByTimeAsync(999);
  expect([asked.length, heard, alerts.length]).toEqual([1, ['lost'], 1]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect([asked.length, heard, alerts.length]).toEqual([4, ['lost', 'lost', 'lost', '1'], 1]);
  page.end();
});

test('one that hangs is called lost after ten seconds, and asked again as soon as the line is back', async () => {
  const { asked, heard, read, page } = ask(['hangs', 'hangs', { result: 1 }]);
  void read();
  emit('mqttChongLian');
  expect(asked).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(2000);
  emit('mqttChongLian');
  await vi.advanceTimersByTimeAsync(9999);
  expect([asked.length, heard]).toEqual([2, []]);
  await vi.advanceTimersByTimeAsync(1001);
  expect([asked.length, heard]).toEqual([3, ['lost', '1']]);
  page.end();
  emit('mqttChongLian');
  expect(asked).toHaveLength(3);
});

test('one that is cut off after it was called lost is no further loss, and an order is never cut off', async () => {
  const { asked, heard, read, page } = ask(Array<Fate>(8).fill('hangs'));
  void read();
  // Asked after 0, 11, 23, 37 and 55 s.
  await vi.advanceTimersByTimeAsync(80_000);
  expect([asked.length, heard.length]).toEqual([5, 5]);
  void page.ask({ path: '/list' }).then(() => heard.push('cut off'));
  await vi.advanceTimersByTimeAsync(60_000);
  expect(heard).not.toContain('cut off');
});

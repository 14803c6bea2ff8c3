import { expect, test, vi } from 'vitest';

import { alerts } from '../shell/alerts';
import { emit } from '../shell/events';
import { openScreen, mockBackEnd } from '../testing/mocks';
import { Screen } from './Screen';

/** What the back end does with each request: an answer, an error, or nothing at all. */
type Outcome = object | 'fails' | 'hangs';

function openPage(outcomes: Outcome[], endpoint = { path: '/list', alertOnFailure: true }) {
  vi.useFakeTimers();
  const { requests } = mockBackEnd({
    '/list': () => {
      const outcome = outcomes.shift() ?? {};
      if (outcome === 'fails') throw new Error('offline');
      return outcome === 'hangs' ? new Promise<object>(() => {}) : outcome;
    },
  });
  const page = openScreen(class extends Screen {}, {});
  const results: string[] = [];
  const load = async () =>
    results.push(String((await page.loadAnswer(endpoint, {}, () => results.push('lost'))).result));
  return { requests, results, load, page };
}

test('a page’s question stays asked until it is told, and only its first loss is told in an alert', async () => {
  const { requests, results, load, page } = openPage(['fails', 'fails', 'fails', { result: 1 }]);
  void load();
  await vi.advanceTimersByTimeAsync(999);
  expect([requests.length, results, alerts.length]).toEqual([1, ['lost'], 1]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect([requests.length, results, alerts.length]).toEqual([4, ['lost', 'lost', 'lost', '1'], 1]);
  page.unmount();
});

test('one that hangs is called lost after ten seconds, and asked again as soon as the line is back', async () => {
  const { requests, results, load, page } = openPage(['hangs', 'hangs', { result: 1 }]);
  void load();
  emit('mqttChongLian');
  expect(requests).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(2000);
  emit('mqttChongLian');
  await vi.advanceTimersByTimeAsync(9999);
  expect([requests.length, results]).toEqual([2, []]);
  await vi.advanceTimersByTimeAsync(1001);
  expect([requests.length, results]).toEqual([3, ['lost', '1']]);
  page.unmount();
  emit('mqttChongLian');
  expect(requests).toHaveLength(3);
});

test('one that is cut off after it was called lost is no further loss, and an order is never cut off', async () => {
  const { requests, results, load, page } = openPage(Array<Outcome>(8).fill('hangs'));
  void load();
  // Asked after 0, 11, 23, 37 and 55 s.
  await vi.advanceTimersByTimeAsync(80_000);
  expect([requests.length, results.length]).toEqual([5, 5]);
  void page.sendRequest({ path: '/list' }).then(() => results.push('cut off'));
  await vi.advanceTimersByTimeAsync(60_000);
  expect(results).not.toContain('cut off');
});

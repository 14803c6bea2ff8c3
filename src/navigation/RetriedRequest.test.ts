import { expect, test, vi } from 'vitest';

import { alerts } from '../shell/alerts';
import { emit } from '../shell/events';
import { openScreen, mockBackEnd } from '../testing/mocks';
import { advanceTime } from '../testing/time';
import { Screen } from './Screen';

/** What happens to a request: it gets a response, it fails, or it never ends. */
type Outcome = object | 'fails' | 'hangs';

function openPage(outcomes: Outcome[], endpoint = { path: '/list', networkErrorAlert: true }) {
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
  const onMissingAnswer = () => results.push('lost');
  const load = async () => results.push(String((await page.loadWithRetries(endpoint, {}, { onMissingAnswer })).result));
  return { requests, results, load, page };
}

test('repeats a request until there is a response, and shows an alert only for the first failure', async () => {
  const { requests, results, load, page } = openPage(['fails', 'fails', 'fails', { result: 1 }]);
  void load();
  await advanceTime(999);
  expect([requests.length, results, alerts.length]).toEqual([1, ['lost'], 1]);
  await advanceTime(60_000);
  expect([requests.length, results, alerts.length]).toEqual([4, ['lost', 'lost', 'lost', '1'], 1]);
  page.unmount();
});

test('reports a missing response after ten seconds, and sends the request again after a reconnect', async () => {
  const { requests, results, load, page } = openPage(['hangs', 'hangs', { result: 1 }]);
  void load();
  emit('mqttChongLian');
  expect(requests).toHaveLength(1);
  await advanceTime(2000);
  emit('mqttChongLian');
  await advanceTime(9999);
  expect([requests.length, results]).toEqual([2, []]);
  await advanceTime(1001);
  expect([requests.length, results]).toEqual([3, ['lost', '1']]);
  page.unmount();
  emit('mqttChongLian');
  expect(requests).toHaveLength(3);
});

test('reports each missing response only once, and doesn’t abort requests that aren’t repeatable', async () => {
  const { requests, results, load, page } = openPage(Array<Outcome>(8).fill('hangs'));
  void load();
  // Requests are sent after 0, 11, 23, 37 and 55 s.
  await advanceTime(80_000);
  expect([requests.length, results.length]).toEqual([5, 5]);
  void page.sendRequest({ path: '/list' }).then(() => results.push('cut off'));
  await advanceTime(60_000);
  expect(results).not.toContain('cut off');
});

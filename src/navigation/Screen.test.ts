import { expect, test } from 'vitest';

import { openScreen, mockBackEnd } from '../testing/mocks';
import { Screen } from './Screen';

test('resolves all pending loads with the first response to the latest request', async () => {
  const answers: ((answer: object) => void)[] = [];
  mockBackEnd({ '/list': () => new Promise<object>(resolve => answers.push(resolve)) });
  const page = openScreen(class extends Screen {}, {});
  const results: unknown[] = [];
  const load = async (caller: string) =>
    results.push([caller, (await page.loadWithRetries({ path: '/list' }))?.result]);
  const loads = [load('first'), load('second')];
  await expect.poll(() => answers.length).toBe(2);
  answers[1]!({ result: 'new' });
  await Promise.all(loads);
  answers[0]!({ result: 'old' });
  loads.push(load('third'));
  await expect.poll(() => answers.length).toBe(3);
  answers[2]!({ result: 'newest' });
  await Promise.all(loads);
  expect(results).toEqual([
    ['first', 'new'],
    ['second', 'new'],
    ['third', 'newest'],
  ]);
});

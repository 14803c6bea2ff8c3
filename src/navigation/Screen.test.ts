import { expect, test } from 'vitest';

import { openScreen, testBackEnd } from '../testing/desk';
import { Screen } from './Screen';

test('who asked before the newest request gets its answer too, and waits for no other', async () => {
  const answers: ((answer: object) => void)[] = [];
  testBackEnd({ '/list': () => new Promise<object>(resolve => answers.push(resolve)) });
  const page = openScreen(class extends Screen {}, {});
  const told: unknown[] = [];
  const read = async (reader: string) => told.push([reader, (await page.askToRead({ path: '/list' }))?.result]);
  const readers = [read('first'), read('second')];
  await expect.poll(() => answers.length).toBe(2);
  answers[1]!({ result: 'new' });
  await Promise.all(readers);
  answers[0]!({ result: 'old' });
  readers.push(read('third'));
  await expect.poll(() => answers.length).toBe(3);
  answers[2]!({ result: 'newest' });
  await Promise.all(readers);
  expect(told).toEqual([
    ['first', 'new'],
    ['second', 'new'],
    ['third', 'newest'],
  ]);
});

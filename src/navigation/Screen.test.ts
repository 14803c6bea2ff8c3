import { expect, test } from 'vitest';

import type { Endpoint } from '../shell/backEnd/rest';
import { setLanguage } from '../shell/i18n';
import { openScreen, mockBackEnd, clearToasts } from '../testing/mocks';
import { toasts } from '../widgets/overlay/overlays';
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

test.each<[answer: object | undefined, options: Partial<Endpoint>, en: string | undefined, zh: string | undefined]>([
  [{ success: false, errorMsg: ['Name is taken'] }, {}, 'Name is taken', 'Name is taken'],
  [{ success: false }, {}, 'Operation failed', '操作失败'],
  [{ success: false, errorMsg: [''] }, {}, 'Operation failed', '操作失败'],
  [undefined, {}, 'No answer has come. It is not known whether this was done.', '未收到答复，无法确定操作是否已完成。'],
  // The request itself shows an alert.
  [undefined, { alertsIfUnanswered: true }, undefined, undefined],
  [undefined, { networkErrorAlert: 'ERR00020' }, undefined, undefined],
])('after the response %j to a change with the options %j, says why it has failed', async (answer, options, en, zh) => {
  mockBackEnd({ '/change': () => answer });
  const page = openScreen(class extends Screen {}, {});
  for (const [language, text] of [
    ['en', en],
    ['zh', zh],
  ] as const) {
    setLanguage(language);
    expect(await page.requestOrShowError({ path: '/change', ...options })).toBeUndefined();
    expect(toasts.middle?.text).toBe(text);
    clearToasts();
  }
});

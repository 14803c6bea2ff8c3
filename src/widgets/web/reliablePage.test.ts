import { runInNewContext } from 'node:vm';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { ReliablePage } from './reliablePage';

const place = { url: 'https://maker/notice', canGoBack: false };
let page: ReliablePage;
let answers: boolean;
const owner = { onLoadStart: vi.fn(), onLoadEnd: vi.fn(), onError: vi.fn(), onMessage: vi.fn() };

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  answers = true;
  page = new ReliablePage('active');
  page.owner = owner;
  page.holdWebView({
    reload: vi.fn(),
    goBack: vi.fn(),
    goForward: vi.fn(),
    injectJavaScript(script) {
      const ReactNativeWebView = { postMessage: (data: string) => page.handleMessage({ data }) };
      if (answers) runInNewContext(script, { window: { ReactNativeWebView } });
    },
  });
  page.handleLoadStart(place);
});
afterEach(() => {
  page.takenDown();
  vi.useRealTimers();
});

const state = () => [page.webViewKey, page.loading ? 'loading' : page.failed ? 'failed' : 'shown'].join(' ');
async function away(ms: number) {
  page.handleAppStateChange('background');
  await vi.advanceTimersByTimeAsync(ms);
  page.handleAppStateChange('active');
  await vi.advanceTimersByTimeAsync(2500);
}

test('a load ends on the page, on "Retry", or after 15 s without its spinner', () => {
  page.handleLoadEnd(place);
  expect(state()).toBe('0 shown');
  for (const error of [
    { code: -999 },
    { description: 'net::ERR_ABORTED' },
    { description: 'net::ERR_UNKNOWN_URL_SCHEME' },
  ])
    page.handleError(error);
  expect(state()).toBe('0 shown');
  expect(owner.onError).not.toHaveBeenCalled();

  page.handleLoadStart(place);
  page.handleError({ code: -2, description: 'net::ERR_NAME_NOT_RESOLVED' });
  page.handleLoadEnd(place);
  expect(state()).toBe('0 failed');
  expect(owner.onError).toHaveBeenCalledOnce();
  page.retry();
  expect(state()).toBe('1 loading');
  vi.advanceTimersByTime(14_999);
  expect(state()).toBe('1 loading');
  vi.advanceTimersByTime(1);
  expect(state()).toBe('1 shown');
});

test('a lost process is replaced three times a minute, then only by "Retry"', () => {
  for (const expected of ['1 loading', '2 loading', '3 loading', '3 failed']) {
    page.handleRenderProcessGone();
    expect(state()).toBe(expected);
  }
  page.retry();
  expect(state()).toBe('4 loading');
  vi.advanceTimersByTime(60_000);
  page.handleContentProcessDidTerminate();
  expect(state()).toBe('5 loading');

  page.handleAppStateChange('background');
  page.handleRenderProcessGone();
  expect(state()).toBe('5 loading');
  page.owner = { checkOnForeground: false };
  page.handleAppStateChange('active');
  expect(state()).toBe('6 loading');
});

test.each<[string, number, boolean, object, string]>([
  ['a short absence asks nothing', 17_000, false, {}, '0 shown'],
  ['a page that answers stays', 25_000, true, {}, '0 shown'],
  ['a dead page is replaced', 25_000, false, {}, '1 loading'],
  ['the owner wants no check', 25_000, false, { checkOnForeground: false }, '0 shown'],
  ['a page without scripts cannot answer', 25_000, false, { javaScriptEnabled: false }, '0 shown'],
])('back in front: %s', async (_, ms, alive, settings, expected) => {
  page.handleLoadEnd(place);
  page.owner = { ...owner, ...settings };
  answers = alive;
  await away(ms);
  expect(state()).toBe(expected);
  expect(owner.onMessage).not.toHaveBeenCalled();
});

test('back in front, a failed page is built anew and a loading one left alone', async () => {
  answers = false;
  page.handleAppStateChange('background');
  vi.advanceTimersByTime(21_000);
  page.handleLoadStart(place);
  page.handleAppStateChange('active');
  await vi.advanceTimersByTimeAsync(2500);
  expect(state()).toBe('0 loading');
  page.handleError({ code: -2 });
  await away(21_000);
  expect(state()).toBe('1 loading');
});

test('the owner gets every message but the answers to the probe', () => {
  page.handleMessage({ data: '__reliableWebViewAlive__1700000000000' });
  page.handleMessage({ data: 'hello' });
  expect(owner.onMessage.mock.calls).toEqual([[{ data: 'hello' }]]);
});

import { runInNewContext } from 'node:vm';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { ReliablePage } from './ReliablePage';

const location = { url: 'https://maker/notice', canGoBack: false };
let page: ReliablePage;
let respondsToProbe: boolean;
const callbacks = { onLoadStart: vi.fn(), onLoadEnd: vi.fn(), onError: vi.fn(), onMessage: vi.fn() };

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  respondsToProbe = true;
  page = new ReliablePage('active');
  page.callbacks = callbacks;
  page.setWebView({
    reload: vi.fn(),
    goBack: vi.fn(),
    goForward: vi.fn(),
    injectJavaScript(script) {
      const ReactNativeWebView = { postMessage: (data: string) => page.handleMessage({ data }) };
      if (respondsToProbe) runInNewContext(script, { window: { ReactNativeWebView } });
    },
  });
  page.handleLoadStart(location);
});
afterEach(() => {
  page.handleUnmount();
  vi.useRealTimers();
});

const describeState = () => [page.webViewKey, page.loading ? 'loading' : page.failed ? 'failed' : 'shown'].join(' ');
async function stayInBackground(ms: number) {
  page.handleAppStateChange('background');
  await vi.advanceTimersByTimeAsync(ms);
  page.handleAppStateChange('active');
  await vi.advanceTimersByTimeAsync(2500);
}

test('a load ends on the page, on "Retry", or after 15 s without its spinner', () => {
  page.handleLoadEnd(location);
  expect(describeState()).toBe('0 shown');
  for (const error of [
    { code: -999 },
    { description: 'net::ERR_ABORTED' },
    { description: 'net::ERR_UNKNOWN_URL_SCHEME' },
  ])
    page.handleError(error);
  expect(describeState()).toBe('0 shown');
  expect(callbacks.onError).not.toHaveBeenCalled();

  page.handleLoadStart(location);
  page.handleError({ code: -2, description: 'net::ERR_NAME_NOT_RESOLVED' });
  page.handleLoadEnd(location);
  expect(describeState()).toBe('0 failed');
  expect(callbacks.onError).toHaveBeenCalledOnce();
  page.retry();
  expect(describeState()).toBe('1 loading');
  vi.advanceTimersByTime(14_999);
  expect(describeState()).toBe('1 loading');
  vi.advanceTimersByTime(1);
  expect(describeState()).toBe('1 shown');
});

test('a lost process is replaced three times a minute, then only by "Retry"', () => {
  for (const expected of ['1 loading', '2 loading', '3 loading', '3 failed']) {
    page.handleRenderProcessGone();
    expect(describeState()).toBe(expected);
  }
  page.retry();
  expect(describeState()).toBe('4 loading');
  vi.advanceTimersByTime(60_000);
  page.handleContentProcessDidTerminate();
  expect(describeState()).toBe('5 loading');

  page.handleAppStateChange('background');
  page.handleRenderProcessGone();
  expect(describeState()).toBe('5 loading');
  page.callbacks = { checkOnForeground: false };
  page.handleAppStateChange('active');
  expect(describeState()).toBe('6 loading');
});

test.each<[string, number, boolean, object, string]>([
  ['a short absence asks nothing', 17_000, false, {}, '0 shown'],
  ['a page that answers stays', 25_000, true, {}, '0 shown'],
  ['a dead page is replaced', 25_000, false, {}, '1 loading'],
  ['the owner wants no check', 25_000, false, { checkOnForeground: false }, '0 shown'],
  ['a page without scripts cannot answer', 25_000, false, { javaScriptEnabled: false }, '0 shown'],
])('back in front: %s', async (_, ms, isAlive, settings, expected) => {
  page.handleLoadEnd(location);
  page.callbacks = { ...callbacks, ...settings };
  respondsToProbe = isAlive;
  await stayInBackground(ms);
  expect(describeState()).toBe(expected);
  expect(callbacks.onMessage).not.toHaveBeenCalled();
});

test('back in front, a failed page is built anew and a loading one left alone', async () => {
  respondsToProbe = false;
  page.handleAppStateChange('background');
  vi.advanceTimersByTime(21_000);
  page.handleLoadStart(location);
  page.handleAppStateChange('active');
  await vi.advanceTimersByTimeAsync(2500);
  expect(describeState()).toBe('0 loading');
  page.handleError({ code: -2 });
  await stayInBackground(21_000);
  expect(describeState()).toBe('1 loading');
});

test('the owner gets every message but the answers to the probe', () => {
  page.handleMessage({ data: '__reliableWebViewAlive__1700000000000' });
  page.handleMessage({ data: 'hello' });
  expect(callbacks.onMessage.mock.calls).toEqual([[{ data: 'hello' }]]);
});

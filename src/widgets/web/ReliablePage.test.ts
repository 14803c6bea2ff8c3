import { runInNewContext } from 'node:vm';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { ReliablePage } from './ReliablePage';
import { advanceTime } from '../../testing/time';

const location = { url: 'https://example.com/notice', canGoBack: false };
let page: ReliablePage;
let respondsToProbe: boolean;
/** The state and the address of the document in the web view. */
let readyState: DocumentReadyState;
let href: string;
const callbacks = { onLoadStart: vi.fn(), onLoadEnd: vi.fn(), onError: vi.fn(), onMessage: vi.fn() };

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  respondsToProbe = true;
  readyState = 'loading';
  href = location.url;
  page = new ReliablePage('active');
  page.options = callbacks;
  page.setWebView({
    reload: vi.fn(),
    goBack: vi.fn(),
    goForward: vi.fn(),
    injectJavaScript(script) {
      const ReactNativeWebView = { postMessage: (data: string) => page.handleMessage({ data }) };
      const scriptGlobals = { window: { ReactNativeWebView }, document: { readyState }, location: { href } };
      if (respondsToProbe) runInNewContext(script, scriptGlobals);
    },
  });
  page.handleLoadStart(location);
});
afterEach(() => {
  page.handleUnmount();
  vi.useRealTimers();
});

function describeState() {
  if (page.loading) return `${page.webViewKey} loading`;
  return `${page.webViewKey} ${page.failed ? 'failed' : 'shown'}`;
}
async function stayInBackground(ms: number) {
  page.handleAppStateChange('background');
  await advanceTime(ms);
  page.handleAppStateChange('active');
  await advanceTime(2500);
}

test('shows the page when it has loaded, "Retry" after an error, and hides the spinner after 15 s', () => {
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

test('shows a page again that has only changed its address by script, as Android reports no end of that', () => {
  page.handleLoadEnd(location);
  readyState = 'complete';
  href = 'https://example.com/notice/2';
  page.handleLoadStart({ url: href, canGoBack: true });
  expect(describeState()).toBe('0 shown');
  // An iPhone reports the start of a load while the previous page is still there.
  page.handleLoadStart({ url: 'https://example.com/notice/3', canGoBack: true });
  expect(describeState()).toBe('0 loading');
  expect([callbacks.onLoadEnd.mock.calls.length, callbacks.onMessage.mock.calls.length]).toEqual([1, 0]);
});

test('restarts a crashed page up to three times a minute, and after that only when the user taps "Retry"', () => {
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
  page.options = { checkOnForeground: false };
  page.handleAppStateChange('active');
  expect(describeState()).toBe('6 loading');
});

test.each<[string, number, boolean, object, string]>([
  ['doesn’t check the page after a short time', 17_000, false, {}, '0 shown'],
  ['keeps a page that responds', 25_000, true, {}, '0 shown'],
  ['replaces a page that doesn’t respond', 25_000, false, {}, '1 loading'],
  ['doesn’t check the page if `checkOnForeground` is false', 25_000, false, { checkOnForeground: false }, '0 shown'],
  ['doesn’t check a page without scripts', 25_000, false, { javaScriptEnabled: false }, '0 shown'],
])('when the app is in the foreground again: %s', async (_, ms, isAlive, settings, expected) => {
  page.handleLoadEnd(location);
  page.options = { ...callbacks, ...settings };
  respondsToProbe = isAlive;
  await stayInBackground(ms);
  expect(describeState()).toBe(expected);
  expect(callbacks.onMessage).not.toHaveBeenCalled();
});

test('when the app is in the foreground again, replaces a failed page, but not one that is loading', async () => {
  respondsToProbe = false;
  page.handleAppStateChange('background');
  vi.advanceTimersByTime(21_000);
  page.handleLoadStart(location);
  page.handleAppStateChange('active');
  await advanceTime(2500);
  expect(describeState()).toBe('0 loading');
  page.handleError({ code: -2 });
  await stayInBackground(21_000);
  expect(describeState()).toBe('1 loading');
});

test('replaces the page only once if the phone reports late that it has ended the process', async () => {
  page.handleLoadEnd(location);
  respondsToProbe = false;
  page.handleAppStateChange('background');
  vi.advanceTimersByTime(25_000);
  page.handleAppStateChange('active');
  vi.advanceTimersByTime(100);
  page.handleContentProcessDidTerminate();
  await advanceTime(2500);
  expect(describeState()).toBe('1 loading');
});

test('passes all messages of the page to `onMessage`, except the answers to the probe', () => {
  page.handleMessage({ data: '__reliableWebViewAlive__1700000000000' });
  page.handleMessage({ data: 'hello' });
  expect(callbacks.onMessage.mock.calls).toEqual([[{ data: 'hello' }]]);
});

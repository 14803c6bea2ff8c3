import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { AdSdkBridge, getGuangGaoInfo, handleSplashDismiss, preloadSplash } from './ads';
import { globals } from './globals';
import { advanceTime, flushPromises } from '../testing/time';

const ads = vi.hoisted(() => ({
  isAvailable: true,
  moduleCalls: [] as string[],
  showSplash: async (): Promise<void> => undefined,
}));
vi.mock('../platform/partners/adModule', () => {
  const recordCall =
    (name: string) =>
    async (...args: unknown[]) =>
      ads.moduleCalls.push([name, ...args].join(' '));
  return {
    adModule: {
      isAvailable: async () => ads.isAvailable,
      init: recordCall('init'),
      loadSplash: recordCall('load'),
      showSplash: () => ads.showSplash(),
      loadRewardVideo: recordCall('video'),
    },
  };
});

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'log').mockReturnValue();
  Object.assign(ads, { isAvailable: true, moduleCalls: [], showSplash: async () => undefined });
  Object.assign(globals, { isSignedIn: 'true', isGuangGaoOpen: false });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const hangs = () => new Promise<never>(() => undefined);
const fails = async () => {
  throw new Error('offline');
};
const answerWith = (text: string) => async () => new Response(text);
const adsSwitchedOn = answerWith('{"isopen":true,"andorid":true}');
// A case, the back end's response, what else differs, and after how many seconds the start-up screen closes by itself.
test.each<[string, () => Promise<Response>, object, number]>([
  ['ads are switched off', answerWith('{"isopen":false}'), {}, 0],
  ['ads are not switched on for Android', answerWith('{"isopen":true}'), {}, 0],
  ['the response isn’t JSON', answerWith('<html>'), {}, 0],
  ['the request fails', fails, {}, 0],
  ['the back end never responds', hangs, {}, 8],
  ['the user is signed out', adsSwitchedOn, { isSignedIn: 'false' }, 0],
  ['the app has no ad module', adsSwitchedOn, { isAvailable: false }, 0],
  ['the ad fails', adsSwitchedOn, { showSplash: fails }, 0],
  ['the ad never starts', adsSwitchedOn, { showSplash: hangs }, 8],
  ['an ad is shown', adsSwitchedOn, {}, Infinity],
])('closes the start-up screen in time if %s', async (_name, answer, change, seconds) => {
  for (const [key, value] of Object.entries(change)) Object.assign(key in ads ? ads : globals, { [key]: value });
  vi.stubGlobal('fetch', answer);
  const hide = vi.fn();
  const cover = { hide };
  void getGuangGaoInfo(cover);
  await flushPromises();
  expect(hide).toHaveBeenCalledTimes(seconds === 0 ? 1 : 0);
  await advanceTime(7999);
  expect(hide).toHaveBeenCalledTimes(seconds === 0 ? 1 : 0);
  await advanceTime(1);
  expect(hide.mock.calls.length > 0).toBe(seconds <= 8);
  if (seconds < Infinity) return;
  handleSplashDismiss(cover);
  expect(hide).toHaveBeenCalledOnce();
  expect(ads.moduleCalls).toEqual(['init 1000000000000000001 true', 'load 1000000000000000002']);
  expect(globals.isGuangGaoOpen).toBe(true);
});

test('loads the splash ad after a sign-in without asking the back end whether ads are on', async () => {
  await preloadSplash({ hide: () => undefined });
  expect(ads.moduleCalls).toHaveLength(2);
});

test('rejects with a readable error if the app has no ad module', async () => {
  await AdSdkBridge.loadRewardVideo('1');
  expect(ads.moduleCalls).toEqual(['video 1  ']);
  ads.isAvailable = false;
  expect(await AdSdkBridge.init('1')).toBe(false);
  await expect(AdSdkBridge.showSplash()).rejects.toThrow('OrvikAd native module not found (showSplash)');
});

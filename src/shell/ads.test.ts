import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { AdSdkBridge, getGuangGaoInfo, handleSplashDismiss, preloadSplash } from './ads';
import { globals } from './globals';

const ads = vi.hoisted(() => ({
  present: true,
  moduleCalls: [] as string[],
  showing: async (): Promise<void> => undefined,
}));
vi.mock('../platform/partners/adModule', () => {
  const ask =
    (name: string) =>
    async (...args: unknown[]) =>
      ads.moduleCalls.push([name, ...args].join(' '));
  return {
    adModule: {
      isAvailable: async () => ads.present,
      init: ask('init'),
      loadSplash: ask('load'),
      showSplash: () => ads.showing(),
      loadRewardVideo: ask('video'),
    },
  };
});

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'log').mockReturnValue();
  Object.assign(ads, { present: true, moduleCalls: [], showing: async () => undefined });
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
// The back end's answer, then what is different; when the cover goes by itself, in seconds.
test.each<[string, () => Promise<Response>, object, number]>([
  ['switched off', answerWith('{"isopen":false}'), {}, 0],
  ['not for Android', answerWith('{"isopen":true}'), {}, 0],
  ['no JSON', answerWith('<html>'), {}, 0],
  ['no answer', fails, {}, 0],
  ['an answer that never comes', hangs, {}, 8],
  ['signed out', adsSwitchedOn, { isSignedIn: 'false' }, 0],
  ['no ad module', adsSwitchedOn, { present: false }, 0],
  ['an ad that fails', adsSwitchedOn, { showing: fails }, 0],
  ['an ad that never starts', adsSwitchedOn, { showing: hangs }, 8],
  ['an ad that shows', adsSwitchedOn, {}, Infinity],
])('the start-up cover with %s', async (_name, answer, change, seconds) => {
  for (const [key, value] of Object.entries(change)) Object.assign(key in ads ? ads : globals, { [key]: value });
  vi.stubGlobal('fetch', answer);
  const hide = vi.fn();
  const cover = { hide };
  void getGuangGaoInfo(cover);
  await vi.advanceTimersByTimeAsync(0);
  expect(hide).toHaveBeenCalledTimes(seconds === 0 ? 1 : 0);
  await vi.advanceTimersByTimeAsync(7999);
  expect(hide).toHaveBeenCalledTimes(seconds === 0 ? 1 : 0);
  await vi.advanceTimersByTimeAsync(1);
  expect(hide.mock.calls.length > 0).toBe(seconds <= 8);
  if (seconds < Infinity) return;
  handleSplashDismiss(cover);
  expect(hide).toHaveBeenCalledOnce();
  expect(ads.moduleCalls).toEqual(['init 1000000000000000001 true', 'load 1000000000000000002']);
  expect(globals.isGuangGaoOpen).toBe(true);
});

test('after a sign-in the ad is moduleCalls for whatever the switch says', async () => {
  await preloadSplash({ hide: () => undefined });
  expect(ads.moduleCalls).toHaveLength(2);
});

test('without the module the bridge refuses in plain words', async () => {
  await AdSdkBridge.loadRewardVideo('1');
  expect(ads.moduleCalls).toEqual(['video 1  ']);
  ads.present = false;
  expect(await AdSdkBridge.init('1')).toBe(false);
  await expect(AdSdkBridge.showSplash()).rejects.toThrow('OrvikAd native module not found (showSplash)');
});

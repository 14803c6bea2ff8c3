/*
 * Drives `Watch` through whole rewarded videos on a fake clock, with the ad module, the key-value
 * store and the app state replaced by spies. `setUp` opens one `Watch` on a bare screen and
 * returns handles that act as the outside world: a tap, the reward event, a trip out of the app
 * and back. The tests then compare phase, count, toast and rewards. Time passes only through
 * `advanceTime`, so each test decides which comes first, the reward or a time limit.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Screen } from '../../navigation/Screen';
import { type AdModule, adModule } from '../../platform/partners/adModule';
import { keyValue } from '../../platform/storage/keyValue';
import { appInBackground } from '../../platform/appState';
import { setLanguage } from '../../shell/i18n';
import { mockNavigation, takeToast } from '../../testing/mocks';
import { Watch } from './Watch';

/**
 * With 0 ms it still runs pending promise callbacks, which is enough for steps whose mocks answer
 * at once.
 */
const advanceTime = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const delayAnswer = (ms: number) => () => new Promise(resolve => setTimeout(resolve, ms));
const notCompleted = 'Ad not completed. No reward granted.';
const owners: Screen[] = [];

beforeEach(() => {
  // Ten seconds before midnight, local time, so a test can cross into 6 January by letting a
  // single video run.
  vi.useFakeTimers({ now: new Date(2026, 0, 5, 23, 59, 50) });
  vi.spyOn(console, 'warn').mockReturnValue();
  setLanguage('en');
  takeToast();
});
// `splice(0)` empties the list as it hands out the screens, so none is carried over into the next
// test.
afterEach(() => owners.splice(0).forEach(owner => owner.unmount()));

async function setUp(today?: string) {
  // Without `today` the value is undefined, which `get` below turns into null, as for a key that
  // was never stored.
  const stored = new Map([['jilishipin_2026-1-5', today]]);
  vi.spyOn(keyValue, 'get').mockImplementation(async key => stored.get(key) ?? null);
  vi.spyOn(keyValue, 'set').mockImplementation(async (key, text) => void stored.set(key, text));
  const listeners = new Set<(data: unknown) => void>();
  vi.spyOn(adModule, 'on').mockImplementation((_, listener) => {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  });
  const onChange = vi.spyOn(appInBackground, 'onChange').mockReturnValue(() => undefined);
  const owner = new (class extends Screen {})(mockNavigation());
  owners.push(owner);
  owner.mount();
  const onReward = vi.fn<() => void>();
  const watch = new Watch(owner, { getVideoParams: () => ['user', String(Date.now())], onReward });
  watch.open();
  // `open` doesn't wait for the stored count; this lets the read finish before a test taps.
  await advanceTime();
  return {
    owner,
    watch,
    stored,
    onReward,
    available: vi.spyOn(adModule, 'isAvailable').mockResolvedValue(true),
    init: vi.spyOn(adModule, 'init').mockResolvedValue(true),
    load: vi.spyOn(adModule as AdModule, 'loadRewardVideo').mockResolvedValue(true),
    show: vi.spyOn(adModule as AdModule, 'showRewardVideo').mockResolvedValue(true),
    // Doesn't await `handleWatchAd`, which may hang on a timer that only the fake clock can fire.
    tap: async () => (void watch.handleWatchAd(), advanceTime()),
    verify: () => listeners.forEach(listener => listener({})),
    // Reports out and back in the same instant, so the time since the video's start decides which
    // limit applies.
    comeBack: () => [true, false].forEach(isOut => onChange.mock.lastCall![0](isOut)),
  };
}

test('one watch earns one reward, and the count goes on under the new day', async () => {
  const { watch, tap, verify, onReward, show, stored } = await setUp('3');
  // Both taps get past the availability check, but the second then finds the phase `loading` and
  // stops.
  await Promise.all([tap(), tap()]);
  expect([watch.state.phase, show.mock.calls.length]).toEqual(['playing', 1]);
  await advanceTime(30_000);
  verify();
  verify();
  // Longer than the one-minute limit: a timer left over from the rewarded watch would show a toast
  // here.
  await advanceTime(60_000);
  expect([watch.state, onReward.mock.calls.length, takeToast()]).toEqual([{ used: 4, phase: 'done' }, 1, undefined]);
  expect(stored.get('jilishipin_2026-1-6')).toBe('4');
});

// Unreadable text counts as 0 used, so 15 remain; 99 is cut to the cap of 15, so none remain.
test.each([
  ['x', true, 15, 'playing', undefined],
  ['99', true, 0, 'idle', 'No attempts left today. Come back tomorrow.'],
  [undefined, false, 15, 'idle', 'Ads are unavailable right now. Please try again later.'],
])('with %s counted today and the module %s', async (today, there, ...outcome) => {
  const { watch, tap, available } = await setUp(today);
  available.mockResolvedValue(there);
  await tap();
  expect([watch.remain, watch.state.phase, takeToast()]).toEqual(outcome);
});

test('a watch ends unrewarded after a minute, or 1.2 s after the app is back; that never ends the next one', async () => {
  const { watch, tap, verify, comeBack, onReward } = await setUp();
  await tap();
  await advanceTime(60_000);
  expect(takeToast()).toBe(notCompleted);
  await tap();
  comeBack();
  await advanceTime(1200);
  verify();
  expect([takeToast(), watch.state]).toEqual([notCompleted, { used: 0, phase: 'idle' }]);

  await tap();
  comeBack();
  await advanceTime(1100);
  verify();
  // The old limit had 100 ms left. Had the reward not cancelled it, it would end this new watch.
  await tap();
  await advanceTime(5000);
  expect([watch.state.phase, onReward.mock.calls.length]).toEqual(['playing', 1]);

  // Whoever leaves in the middle sees the rest.
  comeBack();
  // The app was left 5 s after the start, past the 3 s start window, so the full minute applies,
  // not 1.2 s.
  await advanceTime(20_000);
  verify();
  expect([watch.state.phase, onReward.mock.calls.length]).toEqual(['done', 2]);
});

test('a failure is tried once more, after a new start of the module', async () => {
  const { watch, tap, verify, load, show, init } = await setUp();
  show.mockRejectedValueOnce(new Error('no fill'));
  await tap();
  expect([watch.state.phase, init.mock.calls.length, load.mock.calls.length]).toEqual(['playing', 1, 2]);
  verify();
  // Now the retry fails as well, so the watch ends with a toast and the count stays at 1.
  load.mockRejectedValue(new Error('no fill'));
  await tap();
  verify();
  expect([takeToast(), watch.state]).toEqual([
    'Ad failed to load. Please try again later.',
    { used: 1, phase: 'idle' },
  ]);
});

test('a reward before the show has succeeded counts; a video that loads after the closing is not shown', async () => {
  const { owner, watch, tap, verify, load, show } = await setUp();
  show.mockImplementation(delayAnswer(500));
  await tap();
  // The reward arrives while the phase is still `loading`. When `show` answers later, it must not
  // turn `done` back into `playing`.
  verify();
  await advanceTime(500);
  expect(watch.state).toEqual({ used: 1, phase: 'done' });

  load.mockImplementation(delayAnswer(500));
  await tap();
  // Unmounting ends the watch, so the late load finds itself outdated. The single `show` call is
  // the one from the first video.
  owner.unmount();
  await advanceTime(500);
  expect(show).toHaveBeenCalledOnce();
});

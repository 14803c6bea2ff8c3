import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Screen } from '../../navigation/Screen';
import { type AdModule, adModule } from '../../platform/partners/adModule';
import { keyValue } from '../../platform/storage/keyValue';
import { appInBackground } from '../../platform/appState';
import { setLanguage } from '../../shell/i18n';
import { mockNavigation, takeToast, clearToasts } from '../../testing/mocks';
import { advanceTime, flushPromises } from '../../testing/time';
import { RewardedVideoPlayer } from './RewardedVideoPlayer';

const delayAnswer = (ms: number) => () => new Promise(resolve => setTimeout(resolve, ms));
const notCompleted = 'Ad not completed. No reward granted.';
const screens: Screen[] = [];

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 0, 5, 23, 59, 50) });
  vi.spyOn(console, 'warn').mockReturnValue();
  setLanguage('en');
  clearToasts();
});
afterEach(() => screens.splice(0).forEach(screen => screen.unmount()));

async function setUp(storedCount?: string) {
  const stored = new Map([['jilishipin_2026-1-5', storedCount]]);
  vi.spyOn(keyValue, 'get').mockImplementation(async key => stored.get(key) ?? null);
  vi.spyOn(keyValue, 'set').mockImplementation(async (key, text) => void stored.set(key, text));
  const listeners = new Set<(data: unknown) => void>();
  vi.spyOn(adModule, 'on').mockImplementation((_, listener) => {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  });
  const onChange = vi.spyOn(appInBackground, 'onChange').mockReturnValue(() => undefined);
  const screen = new (class extends Screen {})(mockNavigation());
  screens.push(screen);
  screen.mount();
  const onReward = vi.fn<() => void>();
  const player = new RewardedVideoPlayer(screen, { getVideoParams: () => ['user', String(Date.now())], onReward });
  player.open();
  await flushPromises();
  return {
    screen,
    player,
    stored,
    onReward,
    availability: vi.spyOn(adModule, 'isAvailable').mockResolvedValue(true),
    init: vi.spyOn(adModule, 'init').mockResolvedValue(true),
    load: vi.spyOn(adModule as AdModule, 'loadRewardVideo').mockResolvedValue(true),
    show: vi.spyOn(adModule as AdModule, 'showRewardVideo').mockResolvedValue(true),
    tap: async () => {
      void player.handleWatchAd();
      await flushPromises();
    },
    confirmReward: () => listeners.forEach(listener => listener({})),
    /** The app goes to the background and returns. */
    leaveAndReturn: () => [true, false].forEach(isInBackground => onChange.mock.lastCall![0](isInBackground)),
  };
}

test('each video earns one reward, and after midnight the count continues and is stored for the new day', async () => {
  const { player, tap, confirmReward, onReward, show, stored } = await setUp('3');
  await Promise.all([tap(), tap()]);
  expect([player.state.phase, show.mock.calls.length]).toEqual(['playing', 1]);
  await advanceTime(30_000);
  confirmReward();
  confirmReward();
  await advanceTime(60_000);
  expect([player.state, onReward.mock.calls.length, takeToast()]).toEqual([{ used: 4, phase: 'done' }, 1, undefined]);
  expect(stored.get('jilishipin_2026-1-6')).toBe('4');
});

test.each([
  ['x', true, 15, 'playing', undefined],
  ['99', true, 0, 'idle', 'No attempts left today. Come back tomorrow.'],
  [undefined, false, 15, 'idle', 'Ads are unavailable right now. Please try again later.'],
])(
  'plays a video only if the stored count (%s) allows another one and the ad module is available (%s)',
  async (storedCount, isAvailable, ...outcome) => {
    const { player, tap, availability } = await setUp(storedCount);
    availability.mockResolvedValue(isAvailable);
    await tap();
    expect([player.remainingVideos, player.state.phase, takeToast()]).toEqual(outcome);
  },
);

test('a video without a reward ends after a minute or when it closes, and the next video is not affected', async () => {
  const { player, tap, confirmReward, leaveAndReturn, onReward } = await setUp();
  await tap();
  await advanceTime(60_000);
  expect(takeToast()).toBe(notCompleted);
  await tap();
  leaveAndReturn();
  await advanceTime(1200);
  confirmReward();
  expect([takeToast(), player.state]).toEqual([notCompleted, { used: 0, phase: 'idle' }]);

  await tap();
  leaveAndReturn();
  await advanceTime(1100);
  confirmReward();
  await tap();
  await advanceTime(5000);
  expect([player.state.phase, onReward.mock.calls.length]).toEqual(['playing', 1]);

  // The user leaves the app during the video and then watches the rest of it.
  leaveAndReturn();
  await advanceTime(20_000);
  confirmReward();
  expect([player.state.phase, onReward.mock.calls.length]).toEqual(['done', 2]);
});

test('after a failure, the module is initialized again and the video is tried once more', async () => {
  const { player, tap, confirmReward, load, show, init } = await setUp();
  show.mockRejectedValueOnce(new Error('no fill'));
  await tap();
  expect([player.state.phase, init.mock.calls.length, load.mock.calls.length]).toEqual(['playing', 1, 2]);
  confirmReward();
  load.mockRejectedValue(new Error('no fill'));
  await tap();
  confirmReward();
  expect([takeToast(), player.state]).toEqual([
    'Ad failed to load. Please try again later.',
    { used: 1, phase: 'idle' },
  ]);
});

test('an early reward counts, and no video is shown after the screen has closed', async () => {
  const { screen, player, tap, confirmReward, load, show } = await setUp();
  show.mockImplementation(delayAnswer(500));
  await tap();
  confirmReward();
  await advanceTime(500);
  expect(player.state).toEqual({ used: 1, phase: 'done' });

  load.mockImplementation(delayAnswer(500));
  await tap();
  screen.unmount();
  await advanceTime(500);
  expect(show).toHaveBeenCalledOnce();
});

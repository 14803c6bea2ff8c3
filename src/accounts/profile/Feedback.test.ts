import { beforeEach, expect, test, vi } from 'vitest';

import { mockBackEnd, mockNavigation } from '../../testing/mocks';
import { toasts } from '../../widgets/overlay/overlays';
import { AdSdkBridge } from '../../shell/ads';
import { Feedback } from './Feedback';

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(AdSdkBridge, 'isAvailable').mockResolvedValue(true);
  vi.spyOn(AdSdkBridge, 'init').mockRejectedValue(new Error('no ads today'));
  vi.spyOn(console, 'log').mockReturnValue();
});

test.each([
  ['taken', { successMsg: ['thanks'] }, 'thanks', 1, []],
  ['refused', { success: false, errorMsg: ['no'] }, 'no', 1, []],
  ['refused for an expired sign-in', { success: false, msg: '请重新登录' }, undefined, 1, [['SignedOut', undefined]]],
  ['not answered', undefined, undefined, 0, []],
])('a message that is %s', async (_, answer, toastText, closeCount, openedRoutes) => {
  const { requests } = mockBackEnd(answer && { '/api/user/createLiuYan': answer });
  const navigation = mockNavigation<Record<string, unknown>>();
  const screen = new Feedback(navigation);
  screen.mount();
  screen.state.yiJian = 'a&b=c 好';
  await screen.commit();
  expect([toasts.middle?.text, requests.length]).toEqual(['联系方式必须填写', 0]);
  Object.assign(toasts, { middle: undefined });
  screen.state.lianXiFangShi = ' ';
  void screen.commit();
  await vi.advanceTimersByTimeAsync(0);
  expect(requests[0]).toMatchObject({ query: { lianXiFangShi: ' ', yiJian: 'a&b=c 好' }, field: 'params', text: '' });
  expect([toasts.middle?.text, screen.waitingOverlay.hide !== undefined]).toEqual([toastText, closeCount === 1]);
  await vi.advanceTimersByTimeAsync(1999);
  expect(navigation.closeCount).toBe(0);
  await vi.advanceTimersByTimeAsync(1);
  expect([navigation.closeCount, navigation.openedRoutes, screen.waitingOverlay.hide]).toEqual([
    closeCount,
    openedRoutes,
    undefined,
  ]);
});

test('the ad is tried whatever its start says, and goes for good when it fails', async () => {
  mockBackEnd();
  const screen = new Feedback(mockNavigation<Record<string, unknown>>());
  expect(screen.hasAd).toBe(false);
  await screen.ensureSdk();
  expect(screen.hasAd).toBe(true);
  screen.onFeedError({});
  expect(screen.hasAd).toBe(false);
});

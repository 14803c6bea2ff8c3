import { beforeEach, expect, test, vi } from 'vitest';

import { alerts } from '../../shell/alerts';
import { clearToasts, mockBackEnd, mockNavigation } from '../../testing/mocks';
import { advanceTime, flushPromises } from '../../testing/time';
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
  ['accepted', { successMsg: ['thanks'] }, 'thanks', 1, []],
  ['refused', { success: false, errorMsg: ['no'] }, 'no', 0, []],
  ['refused for an expired sign-in', { success: false, msg: '请重新登录' }, undefined, 1, [['SignedOut', undefined]]],
  ['not answered', undefined, undefined, 0, []],
])(
  'closes after feedback unless the user can try again: %s',
  async (_, answer, toastText, closeCount, openedRoutes) => {
    const { requests } = mockBackEnd(answer && { '/api/user/createLiuYan': answer });
    const navigation = mockNavigation<Record<string, unknown>>();
    const screen = new Feedback(navigation);
    screen.mount();
    screen.state.yiJian = 'a&b=c 好';
    await screen.commit();
    expect([toasts.middle?.text, requests.length]).toEqual(['联系方式必须填写', 0]);
    clearToasts();
    screen.state.lianXiFangShi = ' ';
    void screen.commit();
    await flushPromises();
    expect(requests[0]).toMatchObject({ query: { lianXiFangShi: ' ', yiJian: 'a&b=c 好' }, field: 'params', text: '' });
    expect([toasts.middle?.text, screen.waitingOverlay.hide !== undefined]).toEqual([toastText, closeCount === 1]);
    // Without a response, the user can't see whether the feedback has arrived.
    expect(alerts).toHaveLength(answer ? 0 : 1);
    await advanceTime(1999);
    expect(navigation.closeCount).toBe(0);
    await advanceTime(1);
    expect([navigation.closeCount, navigation.openedRoutes, screen.waitingOverlay.hide]).toEqual([
      closeCount,
      openedRoutes,
      undefined,
    ]);
  },
);

test('tries to show the ad even if the ad module fails to start, and hides it if the ad fails to load', async () => {
  mockBackEnd();
  const screen = new Feedback(mockNavigation<Record<string, unknown>>());
  expect(screen.isAdVisible).toBe(false);
  await screen.ensureSdk();
  expect(screen.isAdVisible).toBe(true);
  screen.onFeedError({});
  expect(screen.isAdVisible).toBe(false);
});

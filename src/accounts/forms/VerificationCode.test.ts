import { expect, test, vi } from 'vitest';

import { Screen } from '../../navigation/Screen';
import { alerts } from '../../shell/alerts';
import { t } from '../../shell/i18n';
import { mockBackEnd, mockNavigation } from '../../testing/mocks';
import { leaveAppFor } from '../../testing/leaveApp';
import { advanceTime, flushPromises } from '../../testing/time';
import { toasts } from '../../widgets/overlay/overlays';
import { VerificationCode } from './VerificationCode';

class TestScreen extends Screen {
  code = new VerificationCode(this);
}
function openTestScreen() {
  vi.useFakeTimers();
  const navigation = mockNavigation<Record<string, unknown>>();
  const screen = new TestScreen(navigation);
  screen.mount();
  return { navigation, screen };
}

test('unlocks the button a second after the countdown shows 0, and stops counting when the screen closes', async () => {
  const { screen } = openTestScreen();
  const { state } = screen.code;
  screen.code.startCountdown(3000);
  await advanceTime(3999);
  expect(state).toEqual({ sendMsg: true, time: 60 });
  await advanceTime(60_000);
  expect(state).toEqual({ sendMsg: true, time: 0 });
  await advanceTime(1);
  expect(state).toEqual({ sendMsg: false, time: 0 });
  screen.code.startCountdown();
  await advanceTime(1000);
  screen.unmount();
  await advanceTime(5000);
  expect(state.time).toBe(59);
});

test('shows a sent code after 3 seconds, a refusal at once, and an alert without a response', async () => {
  const { answers } = mockBackEnd({ '/api/code/sendMsgCode': { successMsg: ['sent'] } });
  const { screen, navigation } = openTestScreen();
  const sendCode = () => screen.code.send('+86', '13800138000');
  const sending = sendCode();
  await advanceTime(2900);
  expect(toasts.middle).toBeUndefined();
  await advanceTime(200);
  expect([toasts.middle?.text, await sending]).toEqual(['sent', true]);

  answers['/api/code/sendMsgCode'] = { success: false, errorMsg: ['no'] };
  expect([await sendCode(), toasts.middle?.text]).toEqual([false, 'no']);
  answers['/api/code/sendMsgCode'] = { success: false, msg: 'Please login again', errorMsg: ['English'] };
  expect([await sendCode(), toasts.middle?.text, navigation.openedRoutes]).toEqual([false, 'English', []]);
  answers['/api/code/sendMsgCode'] = { success: false, msg: '请重新登录' };
  expect([await sendCode(), navigation.openedRoutes]).toEqual([false, [['SignedOut', undefined]]]);
  delete answers['/api/code/sendMsgCode'];
  expect([await sendCode(), alerts.map(({ message }) => message)]).toEqual([false, [t('未收到答复')]]);
});

test('confirms a sent code without further delay when the user returns from another app', async () => {
  mockBackEnd({ '/api/code/sendMsgCode': { successMsg: ['sent'] } });
  const { screen } = openTestScreen();
  void screen.code.send('+86', '13800138000');
  await advanceTime(100);
  leaveAppFor('Android', 20_000);
  await flushPromises();
  expect(toasts.middle?.text).toBe('sent');
});

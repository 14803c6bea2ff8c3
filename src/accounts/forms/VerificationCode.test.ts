import { expect, test, vi } from 'vitest';

import { Screen } from '../../navigation/Screen';
import { mockBackEnd, mockNavigation } from '../../testing/mocks';
import { leaveAppFor } from '../../testing/leaveApp';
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
  return { navigation, screen, advanceTime: (ms = 0) => vi.advanceTimersByTimeAsync(ms) };
}

test('the button is free again a second after the countdown has shown 0, and a closed screen counts no more', async () => {
  const { screen, advanceTime } = openTestScreen();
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

test('a sent code is told after 3 s, a refusal at once, and a missing answer not at all', async () => {
  const { answers } = mockBackEnd({ '/api/code/sendMsgCode': { successMsg: ['sent'] } });
  const { screen, navigation, advanceTime } = openTestScreen();
  const sendCode = () => screen.code.send('+86', '13800138000');
  const sent = sendCode();
  await advanceTime(2900);
  expect(toasts.middle).toBeUndefined();
  await advanceTime(200);
  expect([toasts.middle?.text, await sent]).toEqual(['sent', true]);

  answers['/api/code/sendMsgCode'] = { success: false, errorMsg: ['no'] };
  expect([await sendCode(), toasts.middle?.text]).toEqual([false, 'no']);
  answers['/api/code/sendMsgCode'] = { success: false, msg: 'Please login again', errorMsg: ['English'] };
  expect([await sendCode(), toasts.middle?.text, navigation.openedRoutes]).toEqual([false, 'English', []]);
  answers['/api/code/sendMsgCode'] = { success: false, msg: '请重新登录' };
  expect([await sendCode(), navigation.openedRoutes]).toEqual([false, [['SignedOut', undefined]]]);
  delete answers['/api/code/sendMsgCode'];
  expect(await sendCode()).toBe(false);
});

test('whoever leaves at once to read the message comes back to the field, not to the wait', async () => {
  mockBackEnd({ '/api/code/sendMsgCode': { successMsg: ['sent'] } });
  const { screen, advanceTime } = openTestScreen();
  void screen.code.send('+86', '13800138000');
  await advanceTime(100);
  leaveAppFor('Android', 20_000);
  await advanceTime();
  expect(toasts.middle?.text).toBe('sent');
});

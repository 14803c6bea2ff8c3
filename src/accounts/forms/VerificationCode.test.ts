import { expect, test, vi } from 'vitest';

import { Screen } from '../../navigation/Screen';
import { testBackEnd, testPlace } from '../../testing/desk';
import { putAway } from '../../testing/putAway';
import { toasts } from '../../widgets/overlay/overlays';
import { VerificationCode } from './VerificationCode';

class Any extends Screen {
  code = new VerificationCode(this);
}
function open() {
  vi.useFakeTimers();
  const place = testPlace<Record<string, unknown>>();
  const screen = new Any(place);
  screen.begin();
  return { place, screen, pass: (ms = 0) => vi.advanceTimersByTimeAsync(ms) };
}

test('the button is free again a second after the countdown has shown 0, and a closed screen counts no more', async () => {
  const { screen, pass } = open();
  const { state } = screen.code;
  screen.code.startCountdown(3000);
  await pass(3999);
  expect(state).toEqual({ sendMsg: true, time: 60 });
  await pass(60_000);
  expect(state).toEqual({ sendMsg: true, time: 0 });
  await pass(1);
  expect(state).toEqual({ sendMsg: false, time: 0 });
  screen.code.startCountdown();
  await pass(1000);
  screen.end();
  await pass(5000);
  expect(state.time).toBe(59);
});

test('a sent code is told after 3 s, a refusal at once, and a missing answer not at all', async () => {
  const { answers } = testBackEnd({ '/api/code/sendMsgCode': { successMsg: ['sent'] } });
  const { screen, place, pass } = open();
  const ask = () => screen.code.send('+86', '13800138000');
  const sent = ask();
  await pass(2900);
  expect(toasts.middle).toBeUndefined();
  await pass(200);
  expect([toasts.middle?.text, await sent]).toEqual(['sent', true]);

  answers['/api/code/sendMsgCode'] = { success: false, errorMsg: ['no'] };
  expect([await ask(), toasts.middle?.text]).toEqual([false, 'no']);
  answers['/api/code/sendMsgCode'] = { success: false, msg: 'Please login again', errorMsg: ['English'] };
  expect([await ask(), toasts.middle?.text, place.opened]).toEqual([false, 'English', []]);
  answers['/api/code/sendMsgCode'] = { success: false, msg: '请重新登录' };
  expect([await ask(), place.opened]).toEqual([false, [['SignedOut', undefined]]]);
  delete answers['/api/code/sendMsgCode'];
  expect(await ask()).toBe(false);
});

test('whoever leaves at once to read the message comes back to the field, not to the wait', async () => {
  testBackEnd({ '/api/code/sendMsgCode': { successMsg: ['sent'] } });
  const { screen, pass } = open();
  void screen.code.send('+86', '13800138000');
  await pass(100);
  putAway('Android', 20_000);
  await pass();
  expect(toasts.middle?.text).toBe('sent');
});

/*
 * These tests drive a mounted CancelAccount screen against a mocked back end and mocked
 * navigation, without rendering its view. Each one opens the screen, fills in its observable state
 * directly and calls the methods that the view would call. It then answers the open alert and
 * checks the recorded requests and routes. Timers are faked, so the countdown moves only when a
 * test advances the time.
 */
import { beforeEach, expect, test, vi } from 'vitest';

import { alerts, answerAlert } from '../../shell/alerts';
import { mockBackEnd, mockNavigation, mockSecrets } from '../../testing/mocks';
import { advanceTime, flushPromises } from '../../testing/time';
import { CancelAccount } from './CancelAccount';

beforeEach(() => {
  vi.useFakeTimers();
  mockSecrets();
});

async function openCancelAccount(answers = {}) {
  const backEnd = mockBackEnd({ '/api/user/getCurUserInfo': { result: { phone: '+1-a-b@c.d' } }, ...answers });
  const navigation = mockNavigation<Record<string, unknown>>();
  const screen = new CancelAccount(navigation);
  screen.mount();
  await flushPromises();
  // Mounting has already requested the account. Emptying the array in place drops that request,
  // while the returned `requests` remains the array that the mock fills.
  backEnd.requests.length = 0;
  return { screen, navigation, ...backEnd };
}
/** Presses a button of the open alert. Returns the alert's message. */
async function answerAlertWith(choice: 'yes' | 'no') {
  const { message, buttons } = alerts[0]!;
  // A confirmation lists its cancel button first and its confirm button last. An alert with a
  // single button gets that button for either choice.
  answerAlert(buttons.at(choice === 'yes' ? -1 : 0));
  await flushPromises();
  return message;
}

test('cancels an account only after the user has typed it, accepted the conditions and confirmed twice', async () => {
  const { screen, navigation, requests } = await openCancelAccount({
    '/api/user/cancelUser': {},
    '/api/user/logout': { success: false },
  });
  screen.state.agree = true;
  screen.state.zhanghao = 'a-b@c';
  screen.zhuxiao();
  expect(await answerAlertWith('yes')).toBe('账号输入错误');
  screen.state.agree = false;
  screen.state.zhanghao = ' a-b @c.d ';
  screen.zhuxiao();
  expect(await answerAlertWith('yes')).toBe('请阅读并同意以上内容');
  screen.state.agree = true;
  // The first round declines the first dialog. The second round confirms it and declines the next
  // one. Neither may send anything or leave an alert open.
  for (const confirmsFirstDialog of [false, true]) {
    screen.zhuxiao();
    if (confirmsFirstDialog) await answerAlertWith('yes');
    await answerAlertWith('no');
    expect([requests.length, alerts.length]).toEqual([0, 0]);
  }
  screen.zhuxiao();
  await answerAlertWith('yes');
  await answerAlertWith('yes');
  expect(requests.map(({ path, field, text }) => [path, field, text])).toEqual([
    ['/api/user/cancelUser', 'param', '{}'],
    ['/api/user/logout', 'param', '{}'],
  ]);
  expect(navigation.openedRoutes).toEqual([['SignedOut', undefined]]);
});

test('rejects every input until the signed-in account is loaded, and loads it again', async () => {
  const { screen, answers, requests } = await openCancelAccount({ '/api/user/getCurUserInfo': { result: {} } });
  // The loaded answer has no phone, so the empty input equals the empty account and would pass a
  // plain comparison.
  Object.assign(screen.state, { agree: true, zhanghao: '' });
  answers['/api/user/getCurUserInfo'] = { result: { phone: '+1-a-b@c.d' } };
  screen.getSmsCode();
  expect(await answerAlertWith('yes')).toMatch('账号信息获取失败');
  screen.zhuxiao();
  expect(await answerAlertWith('yes')).toBe('账号输入错误');
  // The one request is the reload that getSmsCode started. By the time zhuxiao runs, the account
  // is known and a mismatch doesn't load it again.
  expect(requests.map(({ path }) => path)).toEqual(['/api/user/getCurUserInfo']);
  screen.state.zhanghao = 'a-b@c.d';
  screen.zhuxiao();
  expect(alerts[0]?.buttons).toHaveLength(2);
  await answerAlertWith('no');
});

test('shows an alert and stays signed in if the cancellation is refused or not answered', async () => {
  const { screen, navigation, answers } = await openCancelAccount({ '/api/user/cancelUser': { success: false } });
  await screen.reqShanChu();
  expect(await answerAlertWith('yes')).toBe('操作失败');
  delete answers['/api/user/cancelUser'];
  await screen.reqShanChu();
  expect(await answerAlertWith('yes')).toMatch('未收到答复');
  expect(navigation.openedRoutes).toEqual([]);
  // An expired sign-in counts as a completed cancellation, so the screen signs out without an
  // alert, even though the logout request is refused too.
  const expired = { success: false, errorMsg: ['Please login again'] };
  Object.assign(answers, { '/api/user/cancelUser': expired, '/api/user/logout': expired });
  await screen.reqShanChu();
  expect([alerts.length, navigation.openedRoutes]).toEqual([0, [['SignedOut', undefined]]]);
});

test('locks the code button for 64 seconds, even if no code is sent because the typed account is wrong', async () => {
  const { screen, requests } = await openCancelAccount({ '/api/code/sendMsgCode': {} });
  screen.getSmsCode();
  expect([await answerAlertWith('yes'), requests.length]).toEqual(['账号输入错误', 0]);
  // The button is still locked at 63,999 ms, although the counter already shows 0. One more
  // millisecond releases it.
  await advanceTime(63_999);
  expect(screen.code.state).toEqual({ sendMsg: true, time: 0 });
  await advanceTime(1);
  expect(screen.code.state.sendMsg).toBe(false);
  screen.state.zhanghao = 'a-b @c.d';
  screen.getSmsCode();
  expect(requests[0]?.text).toBe('{dianHuaQuHao:"+1",phone:"a-b@c.d"}');
});

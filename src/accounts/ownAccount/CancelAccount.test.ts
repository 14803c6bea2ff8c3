import { beforeEach, expect, test, vi } from 'vitest';

import { alerts, answerAlert } from '../../shell/alerts';
import { mockBackEnd, mockNavigation, mockSecrets } from '../../testing/mocks';
import { CancelAccount } from './CancelAccount';

beforeEach(() => {
  vi.useFakeTimers();
  mockSecrets();
});
const runPendingWork = () => vi.advanceTimersByTimeAsync(0);

async function open(answers = {}) {
  const backEnd = mockBackEnd({ '/api/user/getCurUserInfo': { result: { phone: '+1-a-b@c.d' } }, ...answers });
  const navigation = mockNavigation<Record<string, unknown>>();
  const screen = new CancelAccount(navigation);
  screen.mount();
  await runPendingWork();
  backEnd.requests.length = 0;
  return { screen, navigation, ...backEnd };
}
/** Answers the alert that is up, and gives what it said. */
async function answerAlertWith(choice: 'yes' | 'no') {
  const { message, buttons } = alerts[0]!;
  answerAlert(buttons.at(choice === 'yes' ? -1 : 0));
  await runPendingWork();
  return message;
}

test('an account ends only when it was typed, agreed to and confirmed twice', async () => {
  const { screen, navigation, requests } = await open({
    '/api/user/cancelUser': {},
    '/api/user/logout': { success: false },
  });
  screen.state.agree = true;
  screen.state.zhanghao = 'a-b@c.d ';
  screen.zhuxiao();
  expect(await answerAlertWith('yes')).toBe('账号输入错误');
  screen.state.agree = false;
  screen.state.zhanghao = 'a-b@c.d';
  screen.zhuxiao();
  expect(await answerAlertWith('yes')).toBe('请阅读并同意以上内容');
  screen.state.agree = true;
  for (const no of [0, 1]) {
    screen.zhuxiao();
    if (no) await answerAlertWith('yes');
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

test('while the own account is not known, nothing typed is it, and it is asked for again', async () => {
  const { screen, answers, requests } = await open({ '/api/user/getCurUserInfo': { result: {} } });
  Object.assign(screen.state, { agree: true, zhanghao: '' });
  answers['/api/user/getCurUserInfo'] = { result: { phone: '+1-a-b@c.d' } };
  screen.getSmsCode();
  expect(await answerAlertWith('yes')).toMatch('账号信息获取失败');
  screen.zhuxiao();
  expect(await answerAlertWith('yes')).toBe('账号输入错误');
  expect(requests.map(({ path }) => path)).toEqual(['/api/user/getCurUserInfo']);
  screen.state.zhanghao = 'a-b@c.d';
  screen.zhuxiao();
  expect(alerts[0]?.buttons).toHaveLength(2);
  await answerAlertWith('no');
});

test('an end that is refused or not answered is told, and nobody is signed out', async () => {
  const { screen, navigation, answers } = await open({ '/api/user/cancelUser': { success: false } });
  await screen.reqShanChu();
  expect(await answerAlertWith('yes')).toBe('操作失败');
  delete answers['/api/user/cancelUser'];
  await screen.reqShanChu();
  expect(await answerAlertWith('yes')).toMatch('未收到答复');
  expect(navigation.openedRoutes).toEqual([]);
  answers['/api/user/cancelUser'] = answers['/api/user/logout'] = { success: false, errorMsg: ['Please login again'] };
  await screen.reqShanChu();
  expect([alerts.length, navigation.openedRoutes]).toEqual([0, [['SignedOut', undefined]]]);
});

test('the code button is locked for 64 seconds, also when the wrong account keeps the code back', async () => {
  const { screen, requests } = await open({ '/api/code/sendMsgCode': {} });
  screen.getSmsCode();
  expect([await answerAlertWith('yes'), requests.length]).toEqual(['账号输入错误', 0]);
  await vi.advanceTimersByTimeAsync(63_999);
  expect(screen.code.state).toEqual({ sendMsg: true, time: 0 });
  await vi.advanceTimersByTimeAsync(1);
  expect(screen.code.state.sendMsg).toBe(false);
  screen.state.zhanghao = 'a-b@c.d';
  screen.getSmsCode();
  expect(requests[0]?.text).toBe('{dianHuaQuHao:"+1",phone:"a-b@c.d"}');
});

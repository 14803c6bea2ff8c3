import { beforeEach, expect, test, vi } from 'vitest';

import { globals } from '../../shell/globals';
import { storage, userLoginStorageDB } from '../../shell/storage';
import { mockBackEnd, mockNavigation, mockSecrets } from '../../testing/mocks';
import { toasts } from '../../widgets/overlay/overlays';
import { loadLastAccount } from '../session';
import { ChangeAccount } from './ChangeAccount';

beforeEach(() => {
  vi.useFakeTimers();
  mockSecrets();
});
const advanceTime = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const phoneAccount = '+86-13800138000';
const emailAccount = '+1-a-b@c.d';

function openChangeAccount(account: string, answers = {}) {
  globals.curUserPhone = account;
  const backEnd = mockBackEnd(answers);
  const navigation = mockNavigation<Record<string, unknown>>();
  const screen = new ChangeAccount(navigation);
  screen.mount();
  return { screen, navigation, ...backEnd };
}
const filledForm = { oldMsgCode: ' 1 ', newMsgCode: '2', newAccount: ' 139 0013 9000 ' };

test('replaces the old phone number in the stored sign-in and keeps the token', async () => {
  const record = { phone: phoneAccount, loginToken: 'token' };
  await storage.save({ key: 'submitLogin', data: record, expires: null });
  await userLoginStorageDB.save({ key: 'lastLoginUser', data: record, expires: null });
  const { screen, navigation, requests } = openChangeAccount(phoneAccount, {
    '/api/user/changeAccount': { successMsg: ['changed'] },
  });
  Object.assign(screen.state, filledForm);
  void screen.submit();
  void screen.submit();
  await advanceTime();
  expect(requests.map(({ text }) => text)).toEqual([
    '{type:"phone",oldDianHuaQuHao:"+86",oldPhone:"13800138000",oldMsgCode:"1",' +
      'newDianHuaQuHao:"+86",newMsgCode:"2",newPhone:"13900139000"}',
  ]);
  await advanceTime(1199);
  expect([toasts.middle?.text, navigation.closeCount]).toEqual(['changed', 0]);
  await advanceTime(1);
  expect([navigation.closeCount, globals.curUserPhone]).toEqual([1, '+86-13900139000']);
  expect(await storage.load({ key: 'submitLogin' })).toEqual({ phone: '+86-13900139000', loginToken: 'token' });
  expect(await loadLastAccount()).toEqual({ dialCode: '+86', account: '13900139000' });
});

test('sends a new e-mail address without storing it, and keeps the form after a refusal', async () => {
  const { screen, requests, navigation, answers } = openChangeAccount(emailAccount, { '/api/user/changeAccount': {} });
  Object.assign(screen.state, filledForm, { newAccount: 'x@y' });
  void screen.submit();
  await advanceTime(1200);
  expect(requests[0]?.text).toContain('type:"mailbox",oldDianHuaQuHao:"+1",oldPhone:"a-b@c.d"');
  expect(requests[0]?.text).toContain(',newMsgCode:"2",mailbox:"x@y"}');
  expect(globals.curUserPhone).toBe(emailAccount);

  answers['/api/user/changeAccount'] = { success: false, errorMsg: ['wrong code'] };
  await screen.submit();
  expect([toasts.middle?.text, screen.state.newAccount]).toEqual(['wrong code', 'x@y']);
  // This endpoint reports an expired sign-in in `msg`, not in `errorMsg`.
  answers['/api/user/changeAccount'] = { success: false, msg: 'Please login again' };
  await screen.submit();
  expect(navigation.openedRoutes).toEqual([['SignedOut', undefined]]);
});

test.each([
  [phoneAccount, { curAccount: '' }, '账号信息获取失败，请重新进入本页'],
  [phoneAccount, { oldMsgCode: '', newAccount: '' }, '请输入验证码'],
  [phoneAccount, { newAccount: '' }, '请输入新的手机号'],
  [phoneAccount, { newAccount: '1390013900' }, '请输入正确的手机号'],
  [phoneAccount, { newAccount: '  ', newMsgCode: '' }, '请输入新的手机号'],
  [phoneAccount, { newMsgCode: '' }, '请输入验证码'],
  [phoneAccount, { newAccount: ' 13800138000' }, '新账号不能与当前账号相同'],
  [emailAccount, { newAccount: '' }, '请输入新的邮箱地址'],
  [emailAccount, { newAccount: 'a@b@c' }, '请输入正确的邮箱地址'],
  [emailAccount, { newAccount: 'a-b@c.d ' }, '新账号不能与当前账号相同'],
])('does not submit the form for %s with %j', async (account, typedFields, refusal) => {
  const { screen, requests } = openChangeAccount(account);
  Object.assign(screen.state, filledForm, typedFields);
  await screen.submit();
  expect([toasts.middle?.text, requests]).toEqual([refusal, []]);
});

test('runs a separate countdown for each account, and none after a refusal', async () => {
  const { screen, requests, answers } = openChangeAccount(phoneAccount, { '/api/code/sendMsgCode': {} });
  void screen.sendMsgCode('old');
  void screen.sendMsgCode('old');
  await advanceTime();
  expect([requests.length, screen.waitingOverlay.hide]).toEqual([1, expect.any(Function)]);
  await advanceTime(3000);
  expect(screen.waitingOverlay.hide).toBeUndefined();
  await advanceTime(1000);
  expect(screen.codes.old.state).toEqual({ sendMsg: true, time: 59 });
  await advanceTime(60_000);
  expect(screen.codes.old.state.sendMsg).toBe(false);

  screen.state.newAccount = '0912345678';
  answers['/api/code/sendMsgCode'] = { success: false, errorMsg: ['taken'] };
  await screen.sendMsgCode('new');
  expect([toasts.middle?.text, screen.codes.new.state.sendMsg]).toEqual(['taken', false]);
});

test('loads the current account if the app does not know it', async () => {
  const { screen, requests } = openChangeAccount('', {
    '/api/user/getCurUserInfo': { result: { phone: 'plain@c.d' } },
  });
  await advanceTime();
  expect(requests[0]).toMatchObject({ query: { lang: 'zh_CN' }, text: '{}' });
  expect([screen.type, screen.state.curQuHao, screen.state.curAccount]).toEqual(['mailbox', '', 'plain@c.d']);
});

import { beforeEach, expect, test, vi } from 'vitest';

import { globals } from '../../shell/globals';
import { storage, userLoginStorageDB } from '../../shell/storage';
import { testBackEnd, testPlace, testSecrets } from '../../testing/desk';
import { toasts } from '../../widgets/overlay/overlays';
import { lastAccount } from '../session';
import { ChangeAccount } from './ChangeAccount';

beforeEach(() => {
  vi.useFakeTimers();
  testSecrets();
});
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const number = '+86-13800138000';
const address = '+1-a-b@c.d';

function open(account: string, answers = {}) {
  globals.curUserPhone = account;
  const backEnd = testBackEnd(answers);
  const place = testPlace<Record<string, unknown>>();
  const screen = new ChangeAccount(place);
  screen.begin();
  return { screen, place, ...backEnd };
}
const filled = { oldMsgCode: ' 1 ', newMsgCode: '2', newAccount: ' 139 0013 9000 ' };

test('a new number takes the place of the old one, here too, and the token stays', async () => {
  const record = { phone: number, loginToken: 'token' };
  await storage.save({ key: 'submitLogin', data: record });
  await userLoginStorageDB.save({ key: 'lastLoginUser', data: record });
  const { screen, place, asked } = open(number, { '/api/user/changeAccount': { successMsg: ['changed'] } });
  Object.assign(screen.state, filled);
  void screen.submit();
  void screen.submit();
  await pass();
  expect(asked.map(({ text }) => text)).toEqual([
    '{type:"phone",oldDianHuaQuHao:"+86",oldPhone:"13800138000",oldMsgCode:"1",' +
      'newDianHuaQuHao:"+86",newMsgCode:"2",newPhone:"13900139000"}',
  ]);
  await pass(1199);
  expect([toasts.middle?.text, place.closed]).toEqual(['changed', 0]);
  await pass(1);
  expect([place.closed, globals.curUserPhone]).toEqual([1, '+86-13900139000']);
  expect(await storage.load({ key: 'submitLogin' })).toEqual({ phone: '+86-13900139000', loginToken: 'token' });
  expect(await lastAccount()).toEqual({ dialCode: '+86', account: '13900139000' });
});

test('a new address is sent as a mailbox and kept nowhere; a refusal leaves the form', async () => {
  const { screen, asked, place, answers } = open(address, { '/api/user/changeAccount': {} });
  Object.assign(screen.state, filled, { newAccount: 'x@y' });
  void screen.submit();
  await pass(1200);
  expect(asked[0]?.text).toContain('type:"mailbox",oldDianHuaQuHao:"+1",oldPhone:"a-b@c.d"');
  expect(asked[0]?.text).toContain(',newMsgCode:"2",mailbox:"x@y"}');
  expect(globals.curUserPhone).toBe(address);

  answers['/api/user/changeAccount'] = { success: false, errorMsg: ['wrong code'] };
  await screen.submit();
  expect([toasts.middle?.text, screen.state.newAccount]).toEqual(['wrong code', 'x@y']);
  // Here the other field tells that the sign-in has expired.
  answers['/api/user/changeAccount'] = { success: false, msg: 'Please login again' };
  await screen.submit();
  expect(place.opened).toEqual([['SignedOut', undefined]]);
});

test.each([
  [number, { curAccount: '' }, '账号信息获取失败，请重新进入本页'],
  [number, { oldMsgCode: '', newAccount: '' }, '请输入验证码'],
  [number, { newAccount: '' }, '请输入新的手机号'],
  [number, { newAccount: '1390013900' }, '请输入正确的手机号'],
  [number, { newAccount: '  ', newMsgCode: '' }, '请输入新的手机号'],
  [number, { newMsgCode: '' }, '请输入验证码'],
  [number, { newAccount: ' 13800138000' }, '新账号不能与当前账号相同'],
  [address, { newAccount: '' }, '请输入新的邮箱地址'],
  [address, { newAccount: 'a@b@c' }, '请输入正确的邮箱地址'],
  [address, { newAccount: 'a-b@c.d ' }, '新账号不能与当前账号相同'],
])('%s with %j is not sent', async (account, typed, refusal) => {
  const { screen, asked } = open(account);
  Object.assign(screen.state, filled, typed);
  await screen.submit();
  expect([toasts.middle?.text, asked]).toEqual([refusal, []]);
});

test('each side counts for itself, from when its code was sent; a refusal frees it at once', async () => {
  const { screen, asked, answers } = open(number, { '/api/code/sendMsgCode': {} });
  void screen.sendMsgCode('old');
  void screen.sendMsgCode('old');
  await pass();
  expect([asked.length, screen.awaited.lift]).toEqual([1, expect.any(Function)]);
  await pass(3000);
  expect(screen.awaited.lift).toBeUndefined();
  await pass(1000);
  expect(screen.codes.old.state).toEqual({ sendMsg: true, time: 59 });
  await pass(60_000);
  expect(screen.codes.old.state.sendMsg).toBe(false);

  screen.state.newAccount = '0912345678';
  answers['/api/code/sendMsgCode'] = { success: false, errorMsg: ['taken'] };
  await screen.sendMsgCode('new');
  expect([toasts.middle?.text, screen.codes.new.state.sendMsg]).toEqual(['taken', false]);
});

test('an account that the app does not know is asked for', async () => {
  const { screen, asked } = open('', { '/api/user/getCurUserInfo': { result: { phone: 'plain@c.d' } } });
  await pass();
  expect(asked[0]).toMatchObject({ query: { lang: 'zh_CN' }, text: '{}' });
  expect([screen.type, screen.state.curQuHao, screen.state.curAccount]).toEqual(['mailbox', '', 'plain@c.d']);
});

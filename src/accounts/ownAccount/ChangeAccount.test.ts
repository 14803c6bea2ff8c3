/*
 * These tests run the ChangeAccount screen without its view, for an account with a phone number
 * and one with an e-mail address. They follow a change from the filled form through the exact
 * request text to the stored sign-in, the global account and the closing of the screen. They also
 * cover refused forms, late responses and the code countdowns. The signed-in account lives in
 * `globals`, which the tests share, so openChangeAccount sets it anew each time.
 */
import { beforeEach, expect, test, vi } from 'vitest';

import { addListener } from '../../shell/events';
import { globals } from '../../shell/globals';
import { storage, userLoginStorageDB } from '../../shell/storage';
import { mockBackEnd, mockNavigation, mockSecrets } from '../../testing/mocks';
import { advanceTime, flushPromises } from '../../testing/time';
import { toasts } from '../../widgets/overlay/overlays';
import { loadLastAccount } from '../session';
import { ChangeAccount } from './ChangeAccount';

beforeEach(() => {
  vi.useFakeTimers();
  mockSecrets();
});
const phoneAccount = '+86-13800138000';
const emailAccount = '+1-a-b@c.d';

/**
 * The global account must be set before `mount`, because opening the screen reads it. With an
 * empty string, the screen asks the back end instead.
 */
function openChangeAccount(account: string, answers = {}) {
  globals.curUserPhone = account;
  const backEnd = mockBackEnd(answers);
  const navigation = mockNavigation<Record<string, unknown>>();
  const screen = new ChangeAccount(navigation);
  screen.mount();
  return { screen, navigation, ...backEnd };
}
/**
 * A complete form for a phone account. The spaces are deliberate: the codes are trimmed and the
 * account loses its inner spaces too, so ` 139 0013 9000 ` is sent as `13900139000`.
 */
const filledForm = { oldMsgCode: ' 1 ', newMsgCode: '2', newAccount: ' 139 0013 9000 ' };

test.each([
  [
    phoneAccount,
    ' 139 0013 9000 ',
    { dialCode: '+86', account: '13900139000' },
    '{type:"phone",oldDianHuaQuHao:"+86",oldPhone:"13800138000",oldMsgCode:"1",' +
      'newDianHuaQuHao:"+86",newMsgCode:"2",newPhone:"13900139000"}',
  ],
  [
    emailAccount,
    ' x-y@z ',
    { dialCode: '+1', account: 'x-y@z' },
    '{type:"mailbox",oldDianHuaQuHao:"+1",oldPhone:"a-b@c.d",oldMsgCode:"1",' +
      'newDianHuaQuHao:"+1",newMsgCode:"2",mailbox:"x-y@z"}',
  ],
])('replaces %s in the stored sign-in and keeps the token', async (oldAccount, typedAccount, newAccount, text) => {
  // The same record goes into both stores, since a change has to update the account in each of
  // them and leave the token as it is.
  const record = { phone: oldAccount, loginToken: 'token' };
  await storage.save({ key: 'submitLogin', data: record, expires: null });
  await userLoginStorageDB.save({ key: 'lastLoginUser', data: record, expires: null });
  const { screen, navigation, requests } = openChangeAccount(oldAccount, {
    '/api/user/changeAccount': { successMsg: ['changed'] },
  });
  const reloadList = vi.fn();
  addListener('refSheBeiFenLei', reloadList);
  Object.assign(screen.state, filledForm, { newAccount: typedAccount });
  void screen.submit();
  // A second press while the first submission is still running must not send another request.
  void screen.submit();
  await flushPromises();
  expect(requests.map(request => request.text)).toEqual([text]);
  // The screen stays open for 1200 ms after the success message, so it is still open at 1199 ms
  // and closes one millisecond later.
  await advanceTime(1199);
  expect([toasts.middle?.text, navigation.closeCount]).toEqual(['changed', 0]);
  await advanceTime(1);
  const storedAccount = `${newAccount.dialCode}-${newAccount.account}`;
  expect([navigation.closeCount, globals.curUserPhone]).toEqual([1, storedAccount]);
  expect(await storage.load({ key: 'submitLogin' })).toEqual({ phone: storedAccount, loginToken: 'token' });
  expect(await loadLastAccount()).toEqual(newAccount);
  // The device list then subscribes to the new account's shares.
  expect(reloadList).toHaveBeenCalledTimes(1);
});

test('stores the new account if the response arrives after the screen has closed, but not after a sign-out', async () => {
  // The answer takes 500 ms, and the screen is unmounted before it arrives. The new account can
  // then be stored only through the callback for a success after closing.
  const submitAndClose = async () => {
    const { screen } = openChangeAccount(emailAccount, {
      '/api/user/changeAccount': () => new Promise(resolve => setTimeout(resolve, 500, {})),
    });
    Object.assign(screen.state, filledForm, { newAccount: 'x@y' });
    void screen.submit();
    await flushPromises();
    screen.unmount();
  };
  await submitAndClose();
  await advanceTime(500);
  expect(globals.curUserPhone).toBe('+1-x@y');

  await submitAndClose();
  // Raising this counter stands for a sign-out. The check that was started with the request then
  // fails, and the late answer leaves the global account alone.
  globals.accountChangeCount++;
  await advanceTime(500);
  expect(globals.curUserPhone).toBe(emailAccount);
});

test('keeps the form after a refusal', async () => {
  const { screen, navigation, answers } = openChangeAccount(emailAccount, {
    '/api/user/changeAccount': { success: false, errorMsg: ['wrong code'] },
  });
  Object.assign(screen.state, filledForm, { newAccount: 'x@y' });
  await screen.submit();
  expect([toasts.middle?.text, screen.state.newAccount, globals.curUserPhone]).toEqual([
    'wrong code',
    'x@y',
    emailAccount,
  ]);
  // This endpoint reports an expired sign-in in `msg`, not in `errorMsg`.
  answers['/api/user/changeAccount'] = { success: false, msg: 'Please login again' };
  // The form is submitted again without being refilled, which works only because the refusal left
  // its fields untouched.
  await screen.submit();
  expect(navigation.openedRoutes).toEqual([['SignedOut', undefined]]);
});

// Each row spoils the filled form, and the last column is the expected message. Rows with two
// mistakes fix the order of the checks: a missing old code is reported before a missing new
// account, and that before a missing new code. The comparison with the current account comes last
// and ignores spaces, so ` 13800138000` counts as the same account.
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
  // The fields are overwritten after mounting, because opening the screen fills in `curAccount`
  // and would undo the empty value of the first row.
  Object.assign(screen.state, filledForm, typedFields);
  await screen.submit();
  expect([toasts.middle?.text, requests]).toEqual([refusal, []]);
});

test('runs a separate countdown for each account, and none after a refusal', async () => {
  const { screen, requests, answers } = openChangeAccount(phoneAccount, { '/api/code/sendMsgCode': {} });
  void screen.sendMsgCode('old');
  // This call comes before the first one has finished, when no countdown is running yet.
  void screen.sendMsgCode('old');
  await flushPromises();
  expect([requests.length, screen.waitingOverlay.hide]).toEqual([1, expect.any(Function)]);
  await advanceTime(3000);
  expect(screen.waitingOverlay.hide).toBeUndefined();
  // Four seconds after the press the counter shows 59, and 60 seconds later the button is free
  // again.
  await advanceTime(1000);
  expect(screen.codes.old.state).toEqual({ sendMsg: true, time: 59 });
  await advanceTime(60_000);
  expect(screen.codes.old.state.sendMsg).toBe(false);

  // This number passes the format check, so the message comes from the back end. A refused send
  // must leave the button unlocked for another try.
  screen.state.newAccount = '0912345678';
  answers['/api/code/sendMsgCode'] = { success: false, errorMsg: ['taken'] };
  await screen.sendMsgCode('new');
  expect([toasts.middle?.text, screen.codes.new.state.sendMsg]).toEqual(['taken', false]);
});

test('loads the current account if the app does not know it', async () => {
  const { screen, requests } = openChangeAccount('', {
    '/api/user/getCurUserInfo': { result: { phone: 'plain@c.d' } },
  });
  await flushPromises();
  expect(requests[0]).toMatchObject({ query: { lang: 'zh_CN' }, text: '{}' });
  // An account without a dial code gets an empty one. That differs from the mobile dial code, so
  // the account is treated as an e-mail address.
  expect([screen.type, screen.state.curQuHao, screen.state.curAccount]).toEqual(['mailbox', '', 'plain@c.d']);
});

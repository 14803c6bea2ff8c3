import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { phone } from '../../platform/phone';
import type { Screen } from '../../navigation/Screen';
import { alerts } from '../../shell/alerts';
import { setLanguage, t } from '../../shell/i18n';
import { storage } from '../../shell/storage';
import { mockBackEnd, mockNavigation, mockSecrets } from '../../testing/mocks';
import { toasts } from '../../widgets/overlay/overlays';
import { Recovery, Registration } from './Wizard';

beforeEach(() => {
  vi.useFakeTimers();
  mockSecrets();
  setLanguage('en');
});
afterEach(() => setLanguage('zh'));

const isWaiting = ({ waitingOverlay }: Screen) => waitingOverlay.hide !== undefined;
const toastText = () => toasts.middle?.text;
const advanceTime = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

function open(Class: typeof Registration | typeof Recovery, answers = {}) {
  const backEnd = mockBackEnd({ '/api/code/sendMsgCode': { successMsg: ['sent'] }, ...answers });
  const navigation = mockNavigation<Record<string, unknown>>();
  const screen = new Class(navigation);
  screen.mount();
  Object.assign(screen.state, { step: 2, phonePad: '138 0013 8000 ' });
  return { screen, navigation, ...backEnd, paths: () => backEnd.requests.map(({ path }) => path.split('/').at(-1)) };
}
const signedIn = { result: { phone: '+86-13800138000', appLoginToken: 'token' } };

test('registration: a free account gets its code, and the new user finds the app signed in', async () => {
  const restart = vi.spyOn(phone, 'restart').mockReturnValue();
  const { screen, requests, paths, navigation } = open(Registration, {
    '/api/user/getUserByAccount': {},
    '/api/user/register': { successMsg: ['welcome'] },
    '/api/user/login': signedIn,
  });
  void screen.sendFirstCode();
  await advanceTime();
  expect([screen.state.step, isWaiting(screen), screen.code.state.sendMsg]).toEqual([2, true, true]);
  await advanceTime(3000);
  expect([screen.state.step, isWaiting(screen), toastText()]).toEqual([3, false, 'sent']);

  Object.assign(screen.state, { msgCode: '1', password: 'a', querenPassword: 'b' });
  await screen.submit();
  expect(toastText()).toBe('Inconsistent passwords');
  Object.assign(screen.state, { password: '', querenPassword: '' });
  await screen.submit();
  expect(toastText()).toBe('Please input your password ');
  Object.assign(screen.state, { password: '"', querenPassword: '"' });
  void screen.submit();
  await advanceTime();
  expect([toastText(), paths()]).toEqual(['welcome', ['getUserByAccount', 'sendMsgCode', 'register']]);
  // Whoever leaves now is signed in all the same.
  screen.unmount();
  await advanceTime(2000);
  expect(requests.map(({ query, text }) => [query, text])).toEqual([
    [{ account: '+86-13800138000' }, undefined],
    [{ lang: 'en_US' }, '{dianHuaQuHao:"+86",phone:"13800138000"}'],
    [{ lang: 'en_US' }, '{dianHuaQuHao:"+86",phone:"13800138000",msgCode:"1",region:"1",password:"\\""}'],
    [{ lang: 'en_US' }, '{dianHuaQuHao:"+86",phone:"13800138000",password:"\\"",locale:"en_US"}'],
  ]);
  expect(restart).toHaveBeenCalledTimes(1);
  expect(await storage.load({ key: 'submitLogin' })).toEqual({ phone: '+86-13800138000', loginToken: 'token' });
  expect(navigation.closeCount).toBe(0);
});

test('recovery: the screen closes while the sign-in with the new password goes on', async () => {
  const restart = vi.spyOn(phone, 'restart').mockReturnValue();
  const { screen, requests, navigation } = open(Recovery, {
    '/api/user/getBackPassword': {},
    '/api/user/login': signedIn,
  });
  Object.assign(screen.state, { msgCode: '1', password: 'x', querenPassword: 'x' });
  void screen.submit();
  await advanceTime(1000);
  expect(navigation.closeCount).toBe(1);
  screen.unmount();
  await advanceTime(1000);
  expect(restart).toHaveBeenCalledTimes(1);
  expect(requests[0]?.text).toBe(
    '{dianHuaQuHao:"+86",phone:"13800138000",msgCode:"1",newpassword:"x",qrnewpassword:"x"}',
  );
});

test('a registration is one, however often it is ordered, and a sign-in that was lost can be tried again', async () => {
  const restart = vi.spyOn(phone, 'restart').mockReturnValue();
  const accountExists = { success: false, errorMsg: ['exists'] };
  let registrationCount = 0;
  const { screen, paths, answers } = open(Registration, {
    '/api/user/register': () =>
      new Promise(answer => setTimeout(answer, 500, registrationCount++ ? accountExists : {})),
  });
  Object.assign(screen.state, { step: 3, password: 'x', querenPassword: 'x' });
  void screen.submit();
  void screen.submit();
  await advanceTime(100);
  // "waiting..." is taken away, and the button tapped anew.
  screen.waitingOverlay.hide!();
  void screen.submit();
  await advanceTime(3000);
  expect([toastText(), isWaiting(screen), paths()]).toEqual([undefined, false, ['register', 'register', 'login']]);

  answers['/api/user/login'] = signedIn;
  void screen.submit();
  await advanceTime(2000);
  expect([paths().slice(3), restart.mock.calls.length]).toEqual([['login'], 1]);
});

test('who has registered without learning of it is signed in by the next try', async () => {
  const restart = vi.spyOn(phone, 'restart').mockReturnValue();
  const { screen, paths, answers } = open(Registration);
  Object.assign(screen.state, { step: 3, password: 'x', querenPassword: 'x' });
  await screen.submit();
  expect(alerts.map(({ message }) => message)).toEqual([t('未收到答复')]);
  // It has not arrived, and the code was wrong besides.
  answers['/api/user/login'] = { success: false, errorMsg: ['nobody'] };
  answers['/api/user/register'] = { success: false, errorMsg: ['wrong code'] };
  await screen.submit();
  expect(toastText()).toBe('wrong code');
  answers['/api/user/login'] = signedIn;
  void screen.submit();
  await advanceTime(2000);
  expect([paths(), restart.mock.calls.length]).toEqual([['register', 'login', 'register', 'login', 'login'], 1]);
});

test.each([
  ['free', { success: true }, undefined, 'Account does not exist'],
  ['taken', { success: false }, 'Account already exists', undefined],
  ['not told', undefined, undefined, 'Account does not exist'],
])('an account that is %s', async (_, answer, registration, recovery) => {
  for (const [Class, refusal] of [
    [Registration, registration],
    [Recovery, recovery],
  ] as const) {
    toasts.middle = undefined;
    const { screen, paths } = open(Class, { '/api/user/getUserByAccount': answer });
    void screen.sendFirstCode();
    await advanceTime();
    expect([toastText(), isWaiting(screen), paths().length]).toEqual([refusal, !refusal, refusal ? 1 : 2]);
    screen.unmount();
  }
});

test('a refused code leaves the user where they are; the next tap within the minute goes on without another', async () => {
  const { screen, paths } = open(Registration, {
    '/api/user/getUserByAccount': {},
    '/api/code/sendMsgCode': { success: false, errorMsg: ['too many'] },
  });
  await screen.sendFirstCode();
  expect([screen.state.step, toastText()]).toEqual([2, 'too many']);
  await screen.sendFirstCode();
  expect([screen.state.step, isWaiting(screen)]).toEqual([3, false]);
  expect(paths()).toEqual(['getUserByAccount', 'sendMsgCode', 'getUserByAccount']);

  screen.state.phonePad = 'nobody';
  await screen.sendFirstCode();
  expect([toastText(), paths().length]).toEqual(['Please input the correct account', 3]);
});

test('only the Chinese text asks for a new sign-in; a refused registration keeps the form', async () => {
  const { screen, answers, navigation } = open(Registration);
  Object.assign(screen.state, { step: 3, password: 'x', querenPassword: 'x' });
  answers['/api/user/register'] = { success: false, msg: 'Please login again', errorMsg: ['wrong code'] };
  await screen.submit();
  expect([toastText(), navigation.openedRoutes, screen.state.password]).toEqual(['wrong code', [], 'x']);
  answers['/api/user/register'] = { success: false, msg: '请重新登录' };
  await screen.submit();
  expect(navigation.openedRoutes).toEqual([['SignedOut', undefined]]);
});

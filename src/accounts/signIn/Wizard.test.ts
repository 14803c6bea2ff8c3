import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { phone } from '../../platform/phone';
import type { Screen } from '../../navigation/Screen';
import { alerts } from '../../shell/alerts';
import { setLanguage, t } from '../../shell/i18n';
import { storage } from '../../shell/storage';
import { mockBackEnd, mockNavigation, mockSecrets, clearToasts } from '../../testing/mocks';
import { advanceTime, flushPromises } from '../../testing/time';
import { toasts } from '../../widgets/overlay/overlays';
import { PasswordRecovery, Registration } from './Wizard';

beforeEach(() => {
  vi.useFakeTimers();
  mockSecrets();
  setLanguage('en');
});
afterEach(() => setLanguage('zh'));

const isWaiting = ({ waitingOverlay }: Screen) => waitingOverlay.hide !== undefined;
const toastText = () => toasts.middle?.text;

function openWizard(Class: typeof Registration | typeof PasswordRecovery, answers = {}) {
  const backEnd = mockBackEnd({ '/api/code/sendMsgCode': { successMsg: ['sent'] }, ...answers });
  const navigation = mockNavigation<Record<string, unknown>>();
  const screen = new Class(navigation);
  screen.mount();
  Object.assign(screen.state, { step: 'account', phonePad: '138 0013 8000 ' });
  return { screen, navigation, ...backEnd, paths: () => backEnd.requests.map(({ path }) => path.split('/').at(-1)) };
}
const signInAnswer = { result: { phone: '+86-13800138000', appLoginToken: 'token' } };

test('registers an unused account with a verification code, and signs the new user in', async () => {
  const restart = vi.spyOn(phone, 'restartApp').mockReturnValue();
  const { screen, requests, paths, navigation } = openWizard(Registration, {
    '/api/user/getUserByAccount': {},
    '/api/user/register': { successMsg: ['welcome'] },
    '/api/user/login': signInAnswer,
  });
  void screen.checkAccountAndSendCode();
  await flushPromises();
  expect([screen.state.step, isWaiting(screen), screen.code.state.sendMsg]).toEqual(['account', true, true]);
  await advanceTime(3000);
  expect([screen.state.step, isWaiting(screen), toastText()]).toEqual(['password', false, 'sent']);

  Object.assign(screen.state, { msgCode: '1', password: 'a', querenPassword: 'b' });
  await screen.submit();
  expect(toastText()).toBe('Inconsistent passwords');
  Object.assign(screen.state, { password: '', querenPassword: '' });
  await screen.submit();
  expect(toastText()).toBe('Please input your password ');
  Object.assign(screen.state, { password: '"', querenPassword: '"' });
  void screen.submit();
  await flushPromises();
  expect([toastText(), paths()]).toEqual(['welcome', ['getUserByAccount', 'sendMsgCode', 'register']]);
  // Closing the screen must not stop the sign-in.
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

test('closes the password recovery while the sign-in with the new password continues', async () => {
  const restart = vi.spyOn(phone, 'restartApp').mockReturnValue();
  const { screen, requests, navigation } = openWizard(PasswordRecovery, {
    '/api/user/getBackPassword': {},
    '/api/user/login': signInAnswer,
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

test('registers only once if the user submits repeatedly, and retries a sign-in that was not answered', async () => {
  const restart = vi.spyOn(phone, 'restartApp').mockReturnValue();
  const accountExistsAnswer = { success: false, errorMsg: ['exists'] };
  let registrationCount = 0;
  const { screen, paths, answers } = openWizard(Registration, {
    '/api/user/register': () => {
      registrationCount++;
      const answer = registrationCount === 1 ? {} : accountExistsAnswer;
      return new Promise(resolve => setTimeout(resolve, 500, answer));
    },
  });
  Object.assign(screen.state, { step: 'password', password: 'x', querenPassword: 'x' });
  void screen.submit();
  void screen.submit();
  await advanceTime(100);
  // The user closes the waiting overlay and taps the button again.
  screen.waitingOverlay.hide!();
  void screen.submit();
  await advanceTime(3000);
  expect([toastText(), isWaiting(screen), paths()]).toEqual([undefined, false, ['register', 'register', 'login']]);

  answers['/api/user/login'] = signInAnswer;
  void screen.submit();
  await advanceTime(2000);
  expect([paths().slice(3), restart.mock.calls.length]).toEqual([['login'], 1]);
});

test('signs in on the next attempt if the account was registered but the response was lost', async () => {
  const restart = vi.spyOn(phone, 'restartApp').mockReturnValue();
  const { screen, paths, answers } = openWizard(Registration);
  Object.assign(screen.state, { step: 'password', password: 'x', querenPassword: 'x' });
  await screen.submit();
  expect(alerts.map(({ message }) => message)).toEqual([t('未收到答复')]);
  // The first request has not registered the account, and the second one has a wrong code.
  answers['/api/user/login'] = { success: false, errorMsg: ['nobody'] };
  answers['/api/user/register'] = { success: false, errorMsg: ['wrong code'] };
  await screen.submit();
  expect(toastText()).toBe('wrong code');
  answers['/api/user/login'] = signInAnswer;
  void screen.submit();
  await advanceTime(2000);
  expect([paths(), restart.mock.calls.length]).toEqual([['register', 'login', 'register', 'login', 'login'], 1]);
});

test.each([
  ['unregistered', { success: true }, undefined, 'Account does not exist'],
  ['registered', { success: false }, 'Account already exists', undefined],
  ['unknown, because of a server error', { success: undefined }, undefined, 'Operation failed'],
  ['unknown, because the back end does not respond', undefined, undefined, t('未收到答复', { locale: 'en' })],
])('checks the account before requesting a code: %s', async (_, answer, registrationError, recoveryError) => {
  for (const [Class, expectedError] of [
    [Registration, registrationError],
    [PasswordRecovery, recoveryError],
  ] as const) {
    clearToasts();
    const { screen, paths } = openWizard(Class, { '/api/user/getUserByAccount': answer });
    void screen.checkAccountAndSendCode();
    await flushPromises();
    expect([alerts[0]?.message ?? toastText(), isWaiting(screen), paths().length]).toEqual([
      expectedError,
      !expectedError,
      expectedError ? 1 : 2,
    ]);
    screen.unmount();
  }
});

test('stays on the account step after a refused code, but continues on the next tap without a new request', async () => {
  const { screen, paths } = openWizard(Registration, {
    '/api/user/getUserByAccount': {},
    '/api/code/sendMsgCode': { success: false, errorMsg: ['too many'] },
  });
  await screen.checkAccountAndSendCode();
  expect([screen.state.step, toastText()]).toEqual(['account', 'too many']);
  await screen.checkAccountAndSendCode();
  expect([screen.state.step, isWaiting(screen)]).toEqual(['password', false]);
  expect(paths()).toEqual(['getUserByAccount', 'sendMsgCode', 'getUserByAccount']);

  screen.state.phonePad = 'nobody';
  await screen.checkAccountAndSendCode();
  expect([toastText(), paths().length]).toEqual(['Please input the correct account', 3]);
});

test('treats only the Chinese message as an expired sign-in, and keeps the form after a refusal', async () => {
  const { screen, answers, navigation } = openWizard(Registration);
  Object.assign(screen.state, { step: 'password', password: 'x', querenPassword: 'x' });
  answers['/api/user/register'] = { success: false, msg: 'Please login again', errorMsg: ['wrong code'] };
  await screen.submit();
  expect([toastText(), navigation.openedRoutes, screen.state.password]).toEqual(['wrong code', [], 'x']);
  answers['/api/user/register'] = { success: false, msg: '请重新登录' };
  await screen.submit();
  expect(navigation.openedRoutes).toEqual([['SignedOut', undefined]]);
});

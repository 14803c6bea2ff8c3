import { beforeEach, expect, test, vi } from 'vitest';

import { Screen } from '../navigation/Screen';
import { phone } from '../platform/phone';
import { secrets } from '../platform/storage/secrets';
import { alerts } from '../shell/alerts';
import { addListener } from '../shell/events';
import { globals } from '../shell/globals';
import { t } from '../shell/i18n';
import { storage, userLoginStorageDB, userXuanZhongFenLeiStorageDB } from '../shell/storage';
import { mockBackEnd, mockNavigation, mockSecrets } from '../testing/mocks';
import { advanceTime, flushPromises } from '../testing/time';
import {
  finishSignIn,
  finishSignInByRestart,
  loadLastAccount,
  logout,
  logoutAfterAccountCancellation,
  signIn,
  startSignInAttempt,
  visitorCredentials,
} from './session';

class TestScreen extends Screen {}
function openTestScreen() {
  const navigation = mockNavigation<Record<string, unknown>>();
  const screen = new TestScreen(navigation);
  screen.mount();
  return { navigation, screen };
}
const credentials = { dianHuaQuHao: '+86', phone: '13800138000', password: 'a"b\\', locale: 'en_US' } as const;
const result = { phone: '+86-13800138000', password: 'a"b\\', appLoginToken: 'token' };
const record = { phone: '+86-13800138000', loginToken: 'token' };
const loadStoredRecord = () => storage.load({ key: 'submitLogin' });

beforeEach(() => {
  mockSecrets();
  Object.assign(globals, { isSignedIn: 'false', headerToken: '', curUserPhone: '' });
});

test('stores the account and the token after a sign-in, but never the password', async () => {
  const { requests } = mockBackEnd({ '/api/user/login': { result } });
  const { screen } = openTestScreen();
  await userXuanZhongFenLeiStorageDB.save({ key: 'localClassifyId', data: 'old', expires: null });
  const onSignIn = vi.fn<() => void>();
  const subscription = addListener('USER_LOGIN_SUCCESS', onSignIn);
  await signIn(screen, credentials, finishSignIn);
  subscription.remove();

  const text = '{dianHuaQuHao:"+86",phone:"13800138000",password:"a\\"b\\\\",locale:"en_US"}';
  expect(requests).toMatchObject([{ query: { lang: 'en_US' }, token: undefined, field: 'params', text }]);
  expect([await loadStoredRecord(), await userLoginStorageDB.load({ key: 'lastLoginUser' })]).toEqual([record, record]);
  expect(globals).toMatchObject({ isSignedIn: 'true', headerToken: 'token', curUserPhone: '+86-13800138000' });
  expect(onSignIn).toHaveBeenCalledTimes(1);
  await expect(userXuanZhongFenLeiStorageDB.load({ key: 'localClassifyId' })).rejects.toThrow('localClassifyId');

  expect(await loadLastAccount()).toEqual({ dialCode: '+86', account: '13800138000' });
  await userLoginStorageDB.save({
    key: 'lastLoginUser',
    data: { ...record, phone: `+86-${visitorCredentials.phone}` },
    expires: null,
  });
  expect(await loadLastAccount()).toBeUndefined();
});

/** Sign-in requests stay pending. Returns one function for each request, which answers it with the given token. */
function mockPendingSignIns() {
  const answers: ((token: string) => Promise<unknown>)[] = [];
  mockBackEnd({
    '/api/user/logout': {},
    '/api/user/login': () =>
      new Promise(resolve =>
        answers.push(async appLoginToken => {
          resolve({ result: { ...result, appLoginToken } });
          await new Promise(done => setTimeout(done));
        }),
      ),
  });
  return answers;
}

test('says that a sign-in got no response, but only while its screen is open', async () => {
  mockBackEnd();
  const { screen } = openTestScreen();
  await signIn(screen, credentials, finishSignIn);
  screen.unmount();
  await signIn(screen, credentials, finishSignIn);
  expect(alerts.map(({ message }) => message)).toEqual([t('网络错误')]);
});

test('ignores the response to a sign-in attempt after a newer attempt, sign-in or sign-out', async () => {
  const answers = mockPendingSignIns();
  const { screen } = openTestScreen();
  const onSignIn = vi.fn<() => void>();
  const subscription = addListener('USER_LOGIN_SUCCESS', onSignIn);
  const tokenAndSignInCount = () => [globals.headerToken, onSignIn.mock.calls.length];
  for (const _ of [1, 2, 3]) void signIn(screen, credentials, finishSignIn);
  await answers[1]!('second');
  expect(tokenAndSignInCount()).toEqual(['', 0]);
  await answers[2]!('third');
  await answers[0]!('first');
  expect(tokenAndSignInCount()).toEqual(['third', 1]);

  void signIn(screen, credentials, finishSignIn);
  await logout(screen);
  await answers[3]!('late');
  expect(tokenAndSignInCount()).toEqual(['', 1]);

  // A registration's automatic sign-in must not start after the user has signed in on the sign-in screen.
  const isLatestAttempt = startSignInAttempt();
  finishSignIn(result);
  await signIn(screen, credentials, finishSignInByRestart, isLatestAttempt);
  expect([answers.length, ...tokenAndSignInCount()]).toEqual([4, 'token', 2]);
  subscription.remove();
});

test('restarts the app half a second after the sign-in, or later if storing the sign-in takes longer', async () => {
  vi.useFakeTimers();
  const restart = vi.spyOn(phone, 'restartApp').mockReturnValue();
  const pendingWrites: (() => void)[] = [];
  vi.mocked(secrets.set).mockImplementation(() => new Promise(resolve => pendingWrites.push(resolve)));
  void finishSignInByRestart(result);
  await advanceTime(2000);
  expect(restart).not.toHaveBeenCalled();
  vi.mocked(secrets.set).mockResolvedValue();
  for (const finishWrite of pendingWrites) finishWrite();
  await flushPromises();
  expect(restart).toHaveBeenCalledTimes(1);
  void finishSignInByRestart(result);
  await advanceTime(499);
  expect(restart).toHaveBeenCalledTimes(1);
  await advanceTime(1);
  expect(restart).toHaveBeenCalledTimes(2);
});

test('signs out even if the back end refuses, and clears the stored token if the record cannot be removed', async () => {
  const { answers } = mockBackEnd();
  const { screen } = openTestScreen();
  finishSignIn(result);
  await logout(screen);
  expect([globals.isSignedIn, await loadStoredRecord()]).toEqual(['true', record]);
  expect(alerts.map(({ message }) => message)).toEqual([t('未收到答复')]);

  answers['/api/user/logout'] = { success: false };
  vi.mocked(secrets.remove).mockRejectedValue(new Error('store'));
  vi.spyOn(console, 'error').mockReturnValue();
  await logout(screen);
  expect(globals).toMatchObject({ isSignedIn: 'false', headerToken: '', curUserPhone: '' });
  expect(await loadStoredRecord()).toEqual({ phone: '', loginToken: '' });
});

test('opens the sign-in screen after an account was cancelled, and removes the record, whatever the back end responds', async () => {
  mockBackEnd();
  const { screen, navigation } = openTestScreen();
  finishSignIn(result);
  await logoutAfterAccountCancellation(screen);
  expect(navigation.openedRoutes).toEqual([['SignedOut', undefined]]);
  await expect(loadStoredRecord()).rejects.toThrow('submitLogin');
  expect(globals.isSignedIn).toBe('true');
});

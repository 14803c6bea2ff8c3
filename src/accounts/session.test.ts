import { beforeEach, expect, test, vi } from 'vitest';

import { Screen } from '../navigation/Screen';
import { phone } from '../platform/phone';
import { secrets } from '../platform/storage/secrets';
import { addListener } from '../shell/events';
import { globals } from '../shell/globals';
import { storage, userLoginStorageDB, userXuanZhongFenLeiStorageDB } from '../shell/storage';
import { testBackEnd, testPlace, testSecrets } from '../testing/desk';
import { enter, enterByRestart, lastAccount, logout, shortLogout, signIn, takeTurn, visitor } from './session';

class Any extends Screen {}
function anyScreen() {
  const place = testPlace<Record<string, unknown>>();
  const screen = new Any(place);
  screen.begin();
  return { place, screen };
}
const who = { dianHuaQuHao: '+86', phone: '13800138000', password: 'a"b\\', locale: 'en_US' } as const;
const result = { phone: '+86-13800138000', password: 'a"b\\', appLoginToken: 'token' };
const record = { phone: '+86-13800138000', loginToken: 'token' };
const stored = () => storage.load({ key: 'submitLogin' });

beforeEach(() => {
  testSecrets();
  Object.assign(globals, { isSignedIn: 'false', headerToken: '', curUserPhone: '' });
});

test('a sign-in keeps the account and the token, never the password, and builds the tree anew', async () => {
  const { asked } = testBackEnd({ '/api/user/login': { result } });
  const { screen } = anyScreen();
  await userXuanZhongFenLeiStorageDB.save({ key: 'localClassifyId', data: 'old' });
  const told = vi.fn<() => void>();
  const subscription = addListener('USER_LOGIN_SUCCESS', told);
  await signIn(screen, who, enter);
  subscription.remove();

  const text = '{dianHuaQuHao:"+86",phone:"13800138000",password:"a\\"b\\\\",locale:"en_US"}';
  expect(asked).toMatchObject([{ query: { lang: 'en_US' }, token: undefined, field: 'params', text }]);
  expect([await stored(), await userLoginStorageDB.load({ key: 'lastLoginUser' })]).toEqual([record, record]);
  expect(globals).toMatchObject({ isSignedIn: 'true', headerToken: 'token', curUserPhone: '+86-13800138000' });
  expect(told).toHaveBeenCalledTimes(1);
  await expect(userXuanZhongFenLeiStorageDB.load({ key: 'localClassifyId' })).rejects.toThrow('localClassifyId');

  expect(await lastAccount()).toEqual({ dialCode: '+86', account: '13800138000' });
  await userLoginStorageDB.save({ key: 'lastLoginUser', data: { ...record, phone: `+86-${visitor.phone}` } });
  expect(await lastAccount()).toBeUndefined();
});

/** Sign-ins whose answers the test gives, in any order. */
function slowBackEnd() {
  const answers: ((token: string) => Promise<unknown>)[] = [];
  testBackEnd({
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

test('of several attempts only the newest signs in, and none after a sign-in or sign-out', async () => {
  const answers = slowBackEnd();
  const { screen } = anyScreen();
  const told = vi.fn<() => void>();
  const subscription = addListener('USER_LOGIN_SUCCESS', told);
  const seen = () => [globals.headerToken, told.mock.calls.length];
  for (const _ of [1, 2, 3]) void signIn(screen, who, enter);
  await answers[1]!('second');
  expect(seen()).toEqual(['', 0]);
  await answers[2]!('third');
  await answers[0]!('first');
  expect(seen()).toEqual(['third', 1]);

  void signIn(screen, who, enter);
  await logout(screen);
  await answers[3]!('late');
  expect(seen()).toEqual(['', 1]);

  // What a registration began before somebody signed in by hand.
  const isLast = takeTurn();
  enter(result);
  await signIn(screen, who, enterByRestart, isLast);
  expect([answers.length, ...seen()]).toEqual([4, 'token', 2]);
  subscription.remove();
});

test('the restart waits half a second, and for a slow store', async () => {
  vi.useFakeTimers();
  const restart = vi.spyOn(phone, 'restart').mockReturnValue();
  const writing: (() => void)[] = [];
  vi.mocked(secrets.set).mockImplementation(() => new Promise(resolve => writing.push(resolve)));
  void enterByRestart(result);
  await vi.advanceTimersByTimeAsync(2000);
  expect(restart).not.toHaveBeenCalled();
  vi.mocked(secrets.set).mockResolvedValue();
  for (const done of writing) done();
  await vi.advanceTimersByTimeAsync(0);
  expect(restart).toHaveBeenCalledTimes(1);
  void enterByRestart(result);
  await vi.advanceTimersByTimeAsync(499);
  expect(restart).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(restart).toHaveBeenCalledTimes(2);
});

test('the full sign-out takes any answer, and a record that cannot be removed loses its token', async () => {
  const { answers } = testBackEnd();
  const { screen } = anyScreen();
  enter(result);
  await logout(screen);
  expect([globals.isSignedIn, await stored()]).toEqual(['true', record]);

  answers['/api/user/logout'] = { success: false };
  vi.mocked(secrets.remove).mockRejectedValue(new Error('store'));
  vi.spyOn(console, 'error').mockReturnValue();
  await logout(screen);
  expect(globals).toMatchObject({ isSignedIn: 'false', headerToken: '', curUserPhone: '' });
  expect(await stored()).toEqual({ phone: '', loginToken: '' });
});

test('the short sign-out opens the sign-in screen and keeps the record when it was refused', async () => {
  const { answers } = testBackEnd({ '/api/user/logout': { success: false } });
  const { screen, place } = anyScreen();
  enter(result);
  await shortLogout(screen);
  expect([place.opened.length, await stored()]).toEqual([1, record]);
  answers['/api/user/logout'] = {};
  await shortLogout(screen);
  expect(place.opened).toEqual([
    ['SignedOut', undefined],
    ['SignedOut', undefined],
  ]);
  await expect(stored()).rejects.toThrow('submitLogin');
  expect(globals.isSignedIn).toBe('true');
});

/** How a sign-in begins and ends: what is asked, what is kept of the answer, and what a sign-out takes away. */
import type { Screen } from '../navigation/Screen';
import { phone as device } from '../platform/phone';
import { pause } from '../platform/timers';
import type { LoginRecord } from '../shell/AppStart';
import { emit } from '../shell/events';
import { type BackEndLanguage, globals } from '../shell/globals';
import { resetForAccount } from '../shell/links/mqtt';
import { type ApiResult, request, isSignInExpired } from '../shell/backEnd/rest';
import { settings } from '../shell/settings';
import { noExpiry, storage, userLoginStorageDB, userXuanZhongFenLeiStorageDB } from '../shell/storage';
import { type Account, splitAccount, joinAccount, mobileDialCode } from './account';
import { endpoints } from './endpoints';

export interface Credentials {
  dianHuaQuHao: string;
  phone: string;
  password: string;
  locale: BackEndLanguage;
}

/** What the back end answers. It sends the password back too, which nothing keeps. */
export interface SignInResult {
  phone: string;
  appLoginToken: string;
}

export const visitor = {
  dianHuaQuHao: mobileDialCode,
  phone: settings.visitorAccount,
  password: settings.visitorPassword,
};

/** Takes an account as the back end names it. */
export const isVisitor = (stored: string): boolean =>
  stored === joinAccount({ dialCode: visitor.dianHuaQuHao, account: visitor.phone });

let attemptCount = 0;

/**
 * Each attempt to sign in takes a turn, and so does each sign-in and sign-out. Gives whether nothing has come after it: an
 * answer that is late changes no account.
 */
export function startAttempt(): () => boolean {
  const attempt = ++attemptCount;
  return () => attempt === attemptCount;
}

/** Ends what was begun for the account before. */
function resetForAccountChange(isSignedIn: boolean): void {
  startAttempt();
  globals.accountChanges++;
  resetForAccount(isSignedIn);
}

/**
 * Signs in, also when the screen that asked has closed in the meantime: only a refusal is then kept back. Without an
 * answer nothing happens. `ending` is `enter` or `enterByRestart`.
 */
export async function signIn(
  screen: Screen,
  credentials: Credentials,
  finish: (result: SignInResult) => void | Promise<void>,
  isLatest = startAttempt(),
): Promise<void> {
  if (!isLatest()) return;
  // The list opens on its first category, not on one that somebody else chose.
  void userXuanZhongFenLeiStorageDB.remove({ key: 'localClassifyId' });
  const answer = await request<ApiResult<SignInResult>>(endpoints.login, {
    ...credentials,
    lang: credentials.locale,
  }).catch(() => undefined);
  if (!isLatest()) return;
  if (answer?.success && answer.result?.appLoginToken) await finish(answer.result);
  else if (!answer || !screen.isOpen) return;
  else if (isSignInExpired(endpoints.login, answer)) screen.navigation.navigate('SignedOut');
  else screen.toast(answer.errorMsg?.join('\n'));
}

/** Settles when both copies are written, or could not be. */
function saveLoginRecord({ phone, appLoginToken }: SignInResult): Promise<unknown> {
  const data: LoginRecord = { phone, loginToken: appLoginToken };
  globals.headerToken = appLoginToken;
  return Promise.allSettled([
    storage.save({ key: 'submitLogin', data, expires: noExpiry }),
    userLoginStorageDB.save({ key: 'lastLoginUser', data, expires: noExpiry }),
  ]);
}

/** Ends a sign-in on the sign-in screen: the navigation tree is built anew. */
export function finishSignIn(signInResult: SignInResult): void {
  void saveLoginRecord(signInResult);
  globals.isSignedIn = 'true';
  globals.curUserPhone = signInResult.phone;
  resetForAccountChange(true);
  emit('USER_LOGIN_SUCCESS');
}

/** Ends the sign-in after a registration or a new password: the app starts anew and finds the record. */
export async function finishSignInByRestart(signInResult: SignInResult): Promise<void> {
  const isLatest = startAttempt();
  // A slow store must not lose the sign-in.
  await Promise.all([saveLoginRecord(signInResult), pause(500)]);
  if (isLatest()) device.restart();
}

export async function isVisitorSignedIn(): Promise<boolean> {
  const key = 'lastLoginUser';
  const record = await userLoginStorageDB.load<LoginRecord | null>({ key }).catch((error: Error) => {
    if (error.name === 'ExpiredError') void userLoginStorageDB.remove({ key });
  });
  return isVisitor(record?.phone ?? '');
}

/** The account to offer on the sign-in screen; none after the visitor. */
export async function loadLastAccount(): Promise<Account | undefined> {
  const record = await userLoginStorageDB.load<LoginRecord | null>({ key: 'lastLoginUser' }).catch(() => null);
  return record?.phone && !isVisitor(record.phone) ? splitAccount(record.phone) : undefined;
}

/** Where the store won't remove the record, one without a token takes its place, or the next start would open signed in. */
const removeLoginRecord = (): Promise<void> =>
  storage
    .remove({ key: 'submitLogin' })
    .catch(() => storage.save({ key: 'submitLogin', data: { phone: '', loginToken: '' } satisfies LoginRecord }))
    .catch(() => undefined);

/** The full sign-out: any answer will do, and the navigation tree is built anew. Without one the user stays signed in. */
export async function logout(screen: Screen): Promise<void> {
  if (!(await screen.sendRequest(endpoints.logout))) return;
  globals.isSignedIn = 'false';
  await finishLogout();
}

async function finishLogout(): Promise<void> {
  startAttempt();
  await removeLoginRecord();
  globals.isSignedIn = 'false';
  globals.headerToken = '';
  globals.curUserPhone = '';
  resetForAccountChange(false);
  emit('USER_LOGOUT');
}

/** The sign-out after an account was cancelled: it opens the sign-in screen above all others. */
export async function logoutAfterCancel(screen: Screen): Promise<void> {
  const answer = await screen.sendRequest(endpoints.logout);
  if (!answer) return;
  resetForAccountChange(false);
  if (answer.success) await removeLoginRecord();
  screen.navigation.navigate('SignedOut');
}

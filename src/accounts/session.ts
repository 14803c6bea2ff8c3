/** Signs users in and out, and stores the sign-in on the phone. */
import type { Screen } from '../navigation/Screen';
import { phone as device } from '../platform/phone';
import { pause } from '../platform/timers';
import type { LoginRecord } from '../shell/AppStart';
import { alert } from '../shell/alerts';
import { emit, reloadDeviceList } from '../shell/events';
import { type BackEndLanguage, globals, startAccountCheck } from '../shell/globals';
import { t } from '../shell/i18n';
import { resetBrokerConnection } from '../shell/links/mqtt';
import { type ApiResult, request, isSignInExpired } from '../shell/backEnd/rest';
import { settings } from '../shell/settings';
import { noExpiry, storage, userLoginStorageDB, userXuanZhongFenLeiStorageDB, loadValue } from '../shell/storage';
import { type Account, splitAccount, joinAccount, mobileDialCode } from './account';
import { endpoints } from './endpoints';

export interface Credentials {
  /** The dial code with its plus sign. */
  dianHuaQuHao: string;
  phone: string;
  password: string;
  locale: BackEndLanguage;
}

/** The result of a successful sign-in. The back end also returns the password, which the app must not store. */
export interface SignInResult {
  phone: string;
  appLoginToken: string;
}

/** The shared account for trying the app without registration. */
export const visitorCredentials = {
  dianHuaQuHao: mobileDialCode,
  phone: settings.visitorAccount,
  password: settings.visitorPassword,
};

export const isVisitorAccount = (storedAccount: string): boolean =>
  storedAccount === joinAccount({ dialCode: visitorCredentials.dianHuaQuHao, account: visitorCredentials.phone });

let signInAttemptCount = 0;

/**
 * Call this before an attempt to sign in or out, and the returned function after each response. It returns whether this
 * attempt is still the latest. If not, ignore the response.
 */
export function startSignInAttempt(): () => boolean {
  const attempt = ++signInAttemptCount;
  return () => attempt === signInAttemptCount;
}

/** Makes the app ignore late responses for the previous account, and resets the connection to the broker. */
function resetForAccountChange({ isSignedIn }: { isSignedIn: boolean }): void {
  startSignInAttempt();
  globals.accountChangeCount++;
  resetBrokerConnection({ isSignedIn });
}

/**
 * Signs in, then calls `finish` (`finishSignIn` or `finishSignInByRestart`). The sign-in continues if the screen closes
 * meanwhile, but errors are only shown while the screen is open.
 */
export async function signIn(
  screen: Screen,
  credentials: Credentials,
  finish: (result: SignInResult) => void | Promise<void>,
  isLatestAttempt = startSignInAttempt(),
): Promise<void> {
  if (!isLatestAttempt()) return;
  // The device list must not open with the category that the previous account selected.
  void userXuanZhongFenLeiStorageDB.remove({ key: 'localClassifyId' });
  const answer = await request<ApiResult<SignInResult>>(endpoints.login, {
    ...credentials,
    lang: credentials.locale,
  }).catch(() => undefined);
  if (!isLatestAttempt()) return;
  if (answer?.success && answer.result?.appLoginToken) {
    await finish(answer.result);
    return;
  }
  if (screen.isOpen) showSignInError(screen, answer);
}

function showSignInError(screen: Screen, answer: ApiResult | undefined): void {
  if (!answer) alert('', t('网络错误'));
  else if (isSignInExpired(endpoints.login, answer)) screen.navigation.navigate('SignedOut');
  else screen.toast(answer.errorMsg?.join('\n') || t('SC1000351'));
}

/** Stores the sign-in. The promise never rejects: it resolves when both records were written or have failed. */
function saveLoginRecord({ phone, appLoginToken }: SignInResult): Promise<unknown> {
  const data: LoginRecord = { phone, loginToken: appLoginToken };
  return Promise.allSettled([
    storage.save({ key: 'submitLogin', data, expires: noExpiry }),
    userLoginStorageDB.save({ key: 'lastLoginUser', data, expires: noExpiry }),
  ]);
}

/** Completes a sign-in from the sign-in screen. `USER_LOGIN_SUCCESS` makes the app rebuild its navigation tree. */
export function finishSignIn(signInResult: SignInResult): void {
  void saveLoginRecord(signInResult);
  globals.headerToken = signInResult.appLoginToken;
  globals.isSignedIn = 'true';
  globals.curUserPhone = signInResult.phone;
  resetForAccountChange({ isSignedIn: true });
  emit('USER_LOGIN_SUCCESS');
}

/**
 * Completes the sign-in after a registration or password reset: stores it and restarts the app, which is then signed
 * in.
 */
export async function finishSignInByRestart(signInResult: SignInResult): Promise<void> {
  const isLatestAttempt = startSignInAttempt();
  globals.headerToken = signInResult.appLoginToken;
  // Wait for the storage too: a restart before the record is written would lose the sign-in.
  await Promise.all([saveLoginRecord(signInResult), pause(500)]);
  if (isLatestAttempt()) device.restartApp();
}

/** Saves the new phone number or e-mail address of the signed-in account on this phone. */
export async function saveNewPhone(phone: string): Promise<void> {
  globals.curUserPhone = phone;
  emit('accountChanged', { phone });
  // Reload the device list: it subscribes to notices of new shares, and their topic contains the account.
  reloadDeviceList();
  const isSameAccount = startAccountCheck();
  const updatePhoneInRecord = async (storageArea: typeof storage, key: string) => {
    const record = await storageArea.load<LoginRecord>({ key }).catch(() => undefined);
    // If the user has signed out meanwhile, saving the record would sign them in at the next start.
    if (record && isSameAccount())
      await storageArea.save({ key, data: { ...record, phone }, expires: noExpiry }).catch(() => undefined);
  };
  await Promise.all([
    updatePhoneInRecord(storage, 'submitLogin'),
    updatePhoneInRecord(userLoginStorageDB, 'lastLoginUser'),
  ]);
}

/** Whether the last user who signed in on this phone was the visitor. */
export async function isVisitorSignedIn(): Promise<boolean> {
  const { value: record } = await loadValue<LoginRecord | null>(userLoginStorageDB, 'lastLoginUser');
  return isVisitorAccount(record?.phone ?? '');
}

/** The account to fill in on the sign-in screen. `undefined` if the last user was the visitor. */
export async function loadLastAccount(): Promise<Account | undefined> {
  const record = await userLoginStorageDB.load<LoginRecord | null>({ key: 'lastLoginUser' }).catch(() => null);
  return record?.phone && !isVisitorAccount(record.phone) ? splitAccount(record.phone) : undefined;
}

/**
 * Removes the stored sign-in. If this fails, overwrites it with an empty record. Otherwise, the app would be signed in
 * again after its next start.
 */
async function removeLoginRecord(): Promise<void> {
  try {
    await storage.remove({ key: 'submitLogin' });
  } catch {
    const emptyRecord: LoginRecord = { phone: '', loginToken: '' };
    await storage.save({ key: 'submitLogin', data: emptyRecord, expires: noExpiry }).catch(() => undefined);
  }
}

/** Signs out after any response of the back end, even an error. Without a response, the user stays signed in. */
export async function logout(screen: Screen): Promise<void> {
  const answer = await screen.sendRequest(endpoints.logout);
  if (!answer) return;
  globals.isSignedIn = 'false';
  await finishLogout();
}

/** Removes the sign-in from the phone, and makes the app show the sign-in screen. */
async function finishLogout(): Promise<void> {
  // Invalidate pending sign-ins.
  startSignInAttempt();
  await removeLoginRecord();
  globals.isSignedIn = 'false';
  globals.headerToken = '';
  globals.curUserPhone = '';
  resetForAccountChange({ isSignedIn: false });
  emit('USER_LOGOUT');
}

/** Signs out of a cancelled account, and opens the sign-in screen above all other screens. */
export async function logoutAfterAccountCancellation(screen: Screen): Promise<void> {
  // Don't wait for the response, because the account no longer exists.
  void request(endpoints.logout).catch(() => undefined);
  resetForAccountChange({ isSignedIn: false });
  await removeLoginRecord();
  screen.navigation.navigate('SignedOut');
}

/** How a sign-in begins and ends: what is asked, what is kept of the answer, and what a sign-out takes away. */
import type { Screen } from '../navigation/Screen';
import { phone as device } from '../platform/phone';
import { pause } from '../platform/waiting';
import type { LoginRecord } from '../shell/AppStart';
import { emit } from '../shell/events';
import { type BackEndLanguage, globals } from '../shell/globals';
import { followAccount } from '../shell/links/mqtt';
import { type ApiResult, request, signInAgain } from '../shell/backEnd/rest';
import { settings } from '../shell/settings';
import { forGood, storage, userLoginStorageDB, userXuanZhongFenLeiStorageDB } from '../shell/storage';
import { type Account, cutAccount, joinAccount, numberCode } from './account';
import { endpoints } from './endpoints';

export interface Credentials {
  dianHuaQuHao: string;
  phone: string;
  password: string;
  locale: BackEndLanguage;
}

/** What the back end answers. It sends the password back too, which nothing keeps. */
export interface SignedIn {
  phone: string;
  appLoginToken: string;
}

export const visitor = { dianHuaQuHao: numberCode, phone: settings.visitorAccount, password: settings.visitorPassword };

/** Takes an account as the back end names it. */
export const isVisitor = (stored: string): boolean =>
  stored === joinAccount({ dialCode: visitor.dianHuaQuHao, account: visitor.phone });

let turns = 0;

/**
 * Each attempt to sign in takes a turn, and so does each sign-in and sign-out. Gives whether nothing has come after it: an
 * answer that is late changes no account.
 */
export function takeTurn(): () => boolean {
  const own = ++turns;
  return () => own === turns;
}

/** Ends what was begun for the account before. */
function accountChanged(signedIn: boolean): void {
  takeTurn();
  globals.accountChanges++;
  followAccount(signedIn);
}

/**
 * Signs in, also when the screen that asked has closed in the meantime: only a refusal is then kept back. Without an
 * answer nothing happens. `ending` is `enter` or `enterByRestart`.
 */
export async function signIn(
  screen: Screen,
  who: Credentials,
  ending: (signedIn: SignedIn) => void | Promise<void>,
  isLast = takeTurn(),
): Promise<void> {
  if (!isLast()) return;
  // The list opens on its first category, not on one that somebody else chose.
  void userXuanZhongFenLeiStorageDB.remove({ key: 'localClassifyId' });
  const answer = await request<ApiResult<SignedIn>>(endpoints.login, { ...who, lang: who.locale }).catch(
    () => undefined,
  );
  if (!isLast()) return;
  if (answer?.success && answer.result?.appLoginToken) await ending(answer.result);
  else if (!answer || !screen.isOpen) return;
  else if (signInAgain(endpoints.login, answer)) screen.place.navigate('SignedOut');
  else screen.toast(answer.errorMsg?.join('\n'));
}

/** Settles when both copies are written, or could not be. */
function keep({ phone, appLoginToken }: SignedIn): Promise<unknown> {
  const data: LoginRecord = { phone, loginToken: appLoginToken };
  globals.headerToken = appLoginToken;
  return Promise.allSettled([
    storage.save({ key: 'submitLogin', data, expires: forGood }),
    userLoginStorageDB.save({ key: 'lastLoginUser', data, expires: forGood }),
  ]);
}

/** Ends a sign-in on the sign-in screen: the navigation tree is built anew. */
export function enter(signedIn: SignedIn): void {
  void keep(signedIn);
  globals.isSignedIn = 'true';
  globals.curUserPhone = signedIn.phone;
  accountChanged(true);
  emit('USER_LOGIN_SUCCESS');
}

/** Ends the sign-in after a registration or a new password: the app starts anew and finds the record. */
export async function enterByRestart(signedIn: SignedIn): Promise<void> {
  const isLast = takeTurn();
  // A slow store must not lose the sign-in.
  await Promise.all([keep(signedIn), pause(500)]);
  if (isLast()) device.restart();
}

export async function isVisitorSignedIn(): Promise<boolean> {
  const key = 'lastLoginUser';
  const record = await userLoginStorageDB.load<LoginRecord | null>({ key }).catch((error: Error) => {
    if (error.name === 'ExpiredError') void userLoginStorageDB.remove({ key });
  });
  return isVisitor(record?.phone ?? '');
}

/** The account to offer on the sign-in screen; none after the visitor. */
export async function lastAccount(): Promise<Account | undefined> {
  const record = await userLoginStorageDB.load<LoginRecord | null>({ key: 'lastLoginUser' }).catch(() => null);
  return record?.phone && !isVisitor(record.phone) ? cutAccount(record.phone) : undefined;
}

/** Where the store won't remove the record, one without a token takes its place, or the next start would open signed in. */
const forgetSignIn = (): Promise<void> =>
  storage
    .remove({ key: 'submitLogin' })
    .catch(() => storage.save({ key: 'submitLogin', data: { phone: '', loginToken: '' } satisfies LoginRecord }))
    .catch(() => undefined);

/** The full sign-out: any answer will do, and the navigation tree is built anew. Without one the user stays signed in. */
export async function logout(screen: Screen): Promise<void> {
  if (!(await screen.ask(endpoints.logout))) return;
  globals.isSignedIn = 'false';
  await finishLogout();
}

async function finishLogout(): Promise<void> {
  takeTurn();
  await forgetSignIn();
  globals.isSignedIn = 'false';
  globals.headerToken = '';
  globals.curUserPhone = '';
  accountChanged(false);
  emit('USER_LOGOUT');
}

/** The sign-out after an account was cancelled: it opens the sign-in screen above all others. */
export async function shortLogout(screen: Screen): Promise<void> {
  const answer = await screen.ask(endpoints.logout);
  if (!answer) return;
  accountChanged(false);
  if (answer.success) await forgetSignIn();
  screen.place.navigate('SignedOut');
}

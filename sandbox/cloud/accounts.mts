/** Endpoints for accounts: sign-in, codes, registration, passwords, WeChat. */
import { randomInt, randomUUID } from 'node:crypto';

import { Refusal, type Calls } from './call.mts';
import type { Store } from './store.mts';

/**
 * Maps request paths to handlers, grouped as `anyone`, `signedIn` and `members`. A handler reads
 * its parameters, checks them against the store and either throws a `Refusal` or answers through
 * `done`. Accounts, sign-in tokens and verification codes live in the shared store, so
 * `sendMsgCode` has to come before a registration, a password reset or a change of account.
 * Handlers that can refuse make their checks before they change an account.
 */
export const accountCalls: Calls = {
  anyone: {
    '/api/user/login'({ store, given, done }) {
      const { dianHuaQuHao, phone, password } = given('dianHuaQuHao', 'phone', 'password', 'locale');
      const account = store.account(`${dianHuaQuHao}-${phone}`);
      // An unknown account gives undefined here, which equals no password text, so it gets the
      // same refusal as a wrong password.
      if (account?.password !== password) throw new Refusal('wrongPassword');
      const appLoginToken = randomUUID();
      // The token leads to the account object itself, so it still fits after `changeAccount` has
      // given that object another phone.
      store.tokens.set(appLoginToken, account);
      return done({ phone: account.phone, password, appLoginToken });
    },

    /** Open to a stale token too: whoever wants to leave, leaves. */
    '/api/user/logout'({ store, token, parameters, done }) {
      parameters();
      store.tokens.delete(token);
      return done();
    },

    /** Succeeds when nobody has the account. */
    '/api/user/getUserByAccount'({ store, query, done }) {
      mustBeFree(store, query('account').account);
      return done();
    },

    '/api/code/sendMsgCode'({ store, given, done, tell }) {
      const { dianHuaQuHao, phone } = given('dianHuaQuHao', 'phone');
      // The upper bound is exclusive, so codes run from 100000 to 999999 and have six digits. It
      // is kept as text because `takeCodes` compares with `===`.
      const code = String(randomInt(100_000, 1_000_000));
      // The key has the form of an account's `phone`: "+86" and "5550100" give "+86-5550100". A
      // second code for the same key replaces the first.
      store.codes.set(`${dianHuaQuHao}-${phone}`, code);
      tell(`The code sent to ${phone} is ${code}`);
      return done(null, 'codeSent');
    },

    '/api/user/register'({ store, given, done }) {
      const form = given('dianHuaQuHao', 'phone', 'msgCode', 'region', 'password');
      const phone = `${form.dianHuaQuHao}-${form.phone}`;
      mustBeFree(store, phone);
      if (!form.password) throw new Refusal('emptyPassword');
      // Comes after the other checks, so that a taken number or an empty password doesn't use up
      // the code.
      takeCodes(store, { [phone]: form.msgCode });
      const account = store.addAccount(phone, form.password);
      store.addCategory(account, form.dianHuaQuHao === '+86' ? '我的设备' : 'My devices');
      return done(null, 'registered');
    },

    '/api/user/getBackPassword'({ store, given, done }) {
      const form = given('dianHuaQuHao', 'phone', 'msgCode', 'newpassword', 'qrnewpassword');
      const account = store.account(`${form.dianHuaQuHao}-${form.phone}`);
      if (!account) throw new Refusal('noAccount');
      // Checked before the code is taken: after a mistyped repetition the user can try again with
      // the same code.
      const password = newPassword(form);
      takeCodes(store, { [account.phone]: form.msgCode });
      account.password = password;
      return done(null, 'passwordChanged');
    },
  },

  signedIn: {
    '/api/user/getCurUserInfo'({ account, parameters, done }) {
      parameters();
      const { phone, wxOpenId, gzhOpenId, parent } = account;
      return done({ phone, wxOpenId, gzhOpenId, parentBusinessId: parent?.id ?? null });
    },
  },

  members: {
    '/api/user/updatePassword'({ account, given, done }) {
      const form = given('oldpassword', 'newpassword', 'qrnewpassword');
      if (form.oldpassword !== account.password) throw new Refusal('wrongOldPassword');
      account.password = newPassword(form);
      return done(null, 'passwordChanged');
    },

    '/api/user/changeAccount'({ store, account, given, done }) {
      const form = given('type', 'oldDianHuaQuHao', 'oldPhone', 'oldMsgCode', 'newDianHuaQuHao', 'newMsgCode');
      // Only one field is requested, so its value is the first one, whichever name it has. Any
      // type other than "phone" reads `mailbox`.
      const [next] = Object.values(given(form.type === 'phone' ? 'newPhone' : 'mailbox'));
      const phone = `${form.newDianHuaQuHao}-${next}`;
      if (account.phone !== `${form.oldDianHuaQuHao}-${form.oldPhone}`) throw new Refusal('noAccount');
      mustBeFree(store, phone);
      // Both codes go into one call, so a wrong code for the new account leaves the one for the
      // old account usable.
      takeCodes(store, { [account.phone]: form.oldMsgCode, [phone]: form.newMsgCode });
      account.phone = phone;
      return done(null, 'accountChanged');
    },

    '/api/user/cancelUser'({ store, account, parameters, done }) {
      parameters();
      store.cancel(account);
      return done();
    },

    '/api/user/updateUserOpenId'({ account, given, done, tell }) {
      account.wxOpenId = given('wxOpenId', 'wxUnionid').wxOpenId;
      tell(`The service account would reply to ${account.phone} with the link /sandbox/follow/${account.phone}`);
      return done();
    },
  },
};

/** The numbers and addresses of cancelled accounts stay taken. */
function mustBeFree(store: Store, phone: string) {
  if (store.accounts.some(a => a.phone === phone)) throw new Refusal('taken');
}

function newPassword({ newpassword, qrnewpassword }: { newpassword: string; qrnewpassword: string }) {
  // Two empty fields pass this check and are refused as empty by the next one; a single empty
  // field counts as unequal.
  if (newpassword !== qrnewpassword) throw new Refusal('unequalPasswords');
  if (!newpassword) throw new Refusal('emptyPassword');
  return newpassword;
}

/** Each account must have been sent its code; codes serve once, and only when all of them are right. */
function takeCodes({ codes }: Store, given: Record<string, string>) {
  // A phone without a stored code gives undefined and is refused as well. Deleting within this
  // loop would lose the first code when the second is wrong.
  for (const [phone, code] of Object.entries(given)) if (codes.get(phone) !== code) throw new Refusal('wrongCode');
  for (const phone of Object.keys(given)) codes.delete(phone);
}

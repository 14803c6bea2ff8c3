/** Endpoints for accounts: sign-in, codes, registration, passwords, WeChat. */
import { randomInt, randomUUID } from 'node:crypto';

import { Refusal, type Endpoints } from './endpoints.mts';
import type { Store } from './store.mts';

export const accountEndpoints: Endpoints = {
  anyone: {
    '/api/user/login'({ store, params, success }) {
      const { dianHuaQuHao, phone, password } = params('dianHuaQuHao', 'phone', 'password', 'locale');
      const account = store.findAccount(`${dianHuaQuHao}-${phone}`);
      if (account?.password !== password) throw new Refusal('wrongPassword');
      const appLoginToken = randomUUID();
      store.tokens.set(appLoginToken, account);
      return success({ phone: account.phone, password, appLoginToken });
    },

    /** Open to a stale token too: whoever wants to leave, leaves. */
    '/api/user/logout'({ store, token, allParams, success }) {
      allParams();
      store.tokens.delete(token);
      return success();
    },

    /** Succeeds when nobody has the account. */
    '/api/user/getUserByAccount'({ store, query, success }) {
      requireUnusedAccount(store, query('account').account);
      return success();
    },

    '/api/code/sendMsgCode'({ store, params, success, print }) {
      const { dianHuaQuHao, phone } = params('dianHuaQuHao', 'phone');
      const code = String(randomInt(100_000, 1_000_000));
      store.codes.set(`${dianHuaQuHao}-${phone}`, code);
      print(`The code sent to ${phone} is ${code}`);
      return success(null, 'codeSent');
    },

    '/api/user/register'({ store, params, success }) {
      const form = params('dianHuaQuHao', 'phone', 'msgCode', 'region', 'password');
      const phone = `${form.dianHuaQuHao}-${form.phone}`;
      requireUnusedAccount(store, phone);
      if (!form.password) throw new Refusal('emptyPassword');
      redeemCodes(store, { [phone]: form.msgCode });
      const account = store.addAccount(phone, form.password);
      store.addCategory(account, form.dianHuaQuHao === '+86' ? '我的设备' : 'My devices');
      return success(null, 'registered');
    },

    '/api/user/getBackPassword'({ store, params, success }) {
      const form = params('dianHuaQuHao', 'phone', 'msgCode', 'newpassword', 'qrnewpassword');
      const account = store.findAccount(`${form.dianHuaQuHao}-${form.phone}`);
      if (!account) throw new Refusal('noAccount');
      const password = requireValidPassword(form);
      redeemCodes(store, { [account.phone]: form.msgCode });
      account.password = password;
      return success(null, 'passwordChanged');
    },
  },

  signedIn: {
    '/api/user/getCurUserInfo'({ account, allParams, success }) {
      allParams();
      const { phone, wxOpenId, gzhOpenId, parent } = account;
      return success({ phone, wxOpenId, gzhOpenId, parentBusinessId: parent?.id ?? null });
    },
  },

  members: {
    '/api/user/updatePassword'({ account, params, success }) {
      const form = params('oldpassword', 'newpassword', 'qrnewpassword');
      if (form.oldpassword !== account.password) throw new Refusal('wrongOldPassword');
      account.password = requireValidPassword(form);
      return success(null, 'passwordChanged');
    },

    '/api/user/changeAccount'({ store, account, params, success }) {
      const form = params('type', 'oldDianHuaQuHao', 'oldPhone', 'oldMsgCode', 'newDianHuaQuHao', 'newMsgCode');
      const [newAccountName] = Object.values(params(form.type === 'phone' ? 'newPhone' : 'mailbox'));
      const phone = `${form.newDianHuaQuHao}-${newAccountName}`;
      if (account.phone !== `${form.oldDianHuaQuHao}-${form.oldPhone}`) throw new Refusal('noAccount');
      requireUnusedAccount(store, phone);
      redeemCodes(store, { [account.phone]: form.oldMsgCode, [phone]: form.newMsgCode });
      account.phone = phone;
      return success(null, 'accountChanged');
    },

    '/api/user/cancelUser'({ store, account, allParams, success }) {
      allParams();
      store.cancelAccount(account);
      return success();
    },

    '/api/user/updateUserOpenId'({ account, params, success, print }) {
      account.wxOpenId = params('wxOpenId', 'wxUnionid').wxOpenId;
      print(`The service account would reply to ${account.phone} with the link /sandbox/follow/${account.phone}`);
      return success();
    },
  },
};

/** The numbers and addresses of cancelled accounts stay taken. */
function requireUnusedAccount(store: Store, phone: string) {
  if (store.accounts.some(a => a.phone === phone)) throw new Refusal('taken');
}

function requireValidPassword({ newpassword, qrnewpassword }: { newpassword: string; qrnewpassword: string }) {
  if (newpassword !== qrnewpassword) throw new Refusal('unequalPasswords');
  if (!newpassword) throw new Refusal('emptyPassword');
  return newpassword;
}

/** Each account must have been sent its code; codes serve once, and only when all of them are right. */
function redeemCodes({ codes }: Store, codesByPhone: Record<string, string>) {
  for (const [phone, code] of Object.entries(codesByPhone))
    if (codes.get(phone) !== code) throw new Refusal('wrongCode');
  for (const phone of Object.keys(codesByPhone)) codes.delete(phone);
}

/**
 * Endpoints for accounts: sign-in, verification codes, registration, passwords and WeChat. In the parameters,
 * `dianHuaQuHao` is the dial code, such as "+86", and `phone` is a phone number or an e-mail address.
 */
import { randomInt, randomUUID } from 'node:crypto';

import { ApiError, type Endpoints } from './endpoints.mts';
import type { Store } from './store.mts';

export const accountEndpoints: Endpoints = {
  anyone: {
    '/api/user/login'({ store, readParams, successResponse }) {
      const { dianHuaQuHao, phone, password } = readParams('dianHuaQuHao', 'phone', 'password', 'locale');
      const account = store.findAccount(`${dianHuaQuHao}-${phone}`);
      if (account?.password !== password) throw new ApiError('wrongPassword');
      const appLoginToken = randomUUID();
      store.tokens.set(appLoginToken, account);
      return successResponse({ phone: account.phone, password, appLoginToken });
    },

    /** Accepts invalid tokens, so that signing out always succeeds. */
    '/api/user/logout'({ store, token, readAllParams, successResponse }) {
      readAllParams();
      store.tokens.delete(token);
      return successResponse();
    },

    /** Succeeds if the phone number or e-mail address is available for a new account. */
    '/api/user/getUserByAccount'({ store, readQuery, successResponse }) {
      requireUnusedAccount(store, readQuery('account').account);
      return successResponse();
    },

    /** Sends a verification code to a phone number or an e-mail address. */
    '/api/code/sendMsgCode'({ store, readParams, successResponse, print }) {
      const { dianHuaQuHao, phone } = readParams('dianHuaQuHao', 'phone');
      const code = String(randomInt(100_000, 1_000_000));
      store.codes.set(`${dianHuaQuHao}-${phone}`, code);
      print(`The code sent to ${phone} is ${code}`);
      return successResponse(null, 'codeSent');
    },

    '/api/user/register'({ store, readParams, successResponse }) {
      const form = readParams('dianHuaQuHao', 'phone', 'msgCode', 'region', 'password');
      const phone = `${form.dianHuaQuHao}-${form.phone}`;
      requireUnusedAccount(store, phone);
      if (!form.password) throw new ApiError('emptyPassword');
      checkAndDeleteCodes(store, { [phone]: form.msgCode });
      const account = store.addAccount(phone, form.password);
      store.addCategory(account, form.dianHuaQuHao === '+86' ? '我的设备' : 'My devices');
      return successResponse(null, 'registered');
    },

    /** Sets a new password for a user who has forgotten the old one. */
    '/api/user/getBackPassword'({ store, readParams, successResponse }) {
      const form = readParams('dianHuaQuHao', 'phone', 'msgCode', 'newpassword', 'qrnewpassword');
      const account = store.findAccount(`${form.dianHuaQuHao}-${form.phone}`);
      if (!account) throw new ApiError('noAccount');
      const password = requireValidPassword(form);
      checkAndDeleteCodes(store, { [account.phone]: form.msgCode });
      account.password = password;
      return successResponse(null, 'passwordChanged');
    },
  },

  signedIn: {
    '/api/user/getCurUserInfo'({ account, readAllParams, successResponse }) {
      readAllParams();
      const { phone, wxOpenId, gzhOpenId, parent } = account;
      return successResponse({ phone, wxOpenId, gzhOpenId, parentBusinessId: parent?.id ?? null });
    },
  },

  members: {
    '/api/user/updatePassword'({ account, readParams, successResponse }) {
      const form = readParams('oldpassword', 'newpassword', 'qrnewpassword');
      if (form.oldpassword !== account.password) throw new ApiError('wrongOldPassword');
      account.password = requireValidPassword(form);
      return successResponse(null, 'passwordChanged');
    },

    /** Changes the phone number or the e-mail address with which the user signs in. */
    '/api/user/changeAccount'({ store, account, readParams, successResponse }) {
      const form = readParams('type', 'oldDianHuaQuHao', 'oldPhone', 'oldMsgCode', 'newDianHuaQuHao', 'newMsgCode');
      const nameField = form.type === 'phone' ? 'newPhone' : 'mailbox';
      const phone = `${form.newDianHuaQuHao}-${readParams(nameField)[nameField]}`;
      if (account.phone !== `${form.oldDianHuaQuHao}-${form.oldPhone}`) throw new ApiError('noAccount');
      requireUnusedAccount(store, phone);
      checkAndDeleteCodes(store, { [account.phone]: form.oldMsgCode, [phone]: form.newMsgCode });
      account.phone = phone;
      return successResponse(null, 'accountChanged');
    },

    '/api/user/cancelUser'({ store, account, readAllParams, successResponse }) {
      readAllParams();
      store.cancelAccount(account);
      return successResponse();
    },

    /** Links the account with the user's WeChat account. */
    '/api/user/updateUserOpenId'({ account, readParams, successResponse, print }) {
      account.wxOpenId = readParams('wxOpenId', 'wxUnionid').wxOpenId;
      print(`The service account would reply to ${account.phone} with the link /sandbox/follow/${account.phone}`);
      return successResponse();
    },
  },
};

/** Rejects the request if an account has this phone number or e-mail address, even if the account was cancelled. */
function requireUnusedAccount(store: Store, phone: string) {
  if (store.accounts.some(a => a.phone === phone)) throw new ApiError('taken');
}

/**
 * Returns the new password. Rejects the request if the password is empty, or if the user hasn't repeated it correctly.
 */
function requireValidPassword({ newpassword, qrnewpassword }: { newpassword: string; qrnewpassword: string }) {
  if (newpassword !== qrnewpassword) throw new ApiError('unequalPasswords');
  if (!newpassword) throw new ApiError('emptyPassword');
  return newpassword;
}

/**
 * Rejects the request if a verification code is wrong. Otherwise, deletes the codes, because each code works only once.
 */
function checkAndDeleteCodes({ codes }: Store, codesByPhone: Record<string, string>) {
  for (const [phone, code] of Object.entries(codesByPhone))
    if (codes.get(phone) !== code) throw new ApiError('wrongCode');
  for (const phone of Object.keys(codesByPhone)) codes.delete(phone);
}

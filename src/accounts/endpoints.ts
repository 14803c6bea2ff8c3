/** Every call of the back end that accounts make, and how each differs: what it sends, and what tells that the sign-in has expired. */
import type { Endpoint } from '../shell/backEnd/rest';

const lang = ['lang'];
const account = ['dianHuaQuHao', 'phone'];
const change = ['type', 'oldDianHuaQuHao', 'oldPhone', 'oldMsgCode', 'newDianHuaQuHao', 'newMsgCode'];
const granted = ['classifyBusinessId', 'childBusinessId'];

export const endpoints = {
  // Getting in
  setLanguage: { path: '/api/user/setLanguage', query: lang, token: false, signInAgain: 'never' },
  login: {
    path: '/api/user/login',
    query: lang,
    params: [...account, 'password', 'locale'],
    tenant: true,
    token: false,
    signInAgain: 'msg',
  },
  /** Succeeds when nobody has the account. */
  getUserByAccount: { path: '/api/user/getUserByAccount', query: ['account', 'tenantId'], signInAgain: 'never' },
  sendMsgCode: { path: '/api/code/sendMsgCode', query: lang, params: account, tenant: true, signInAgain: 'msgChinese' },
  register: {
    path: '/api/user/register',
    query: lang,
    params: [...account, 'msgCode', 'region', 'password'],
    tenant: true,
    signInAgain: 'msgChinese',
  },
  getBackPassword: {
    path: '/api/user/getBackPassword',
    query: lang,
    params: [...account, 'msgCode', 'newpassword', 'qrnewpassword'],
    tenant: true,
    signInAgain: 'msgChinese',
  },

  // One's own account
  getCurUserInfo: { path: '/api/user/getCurUserInfo', params: [] },
  updatePassword: { path: '/api/user/updatePassword', params: ['oldpassword', 'newpassword', 'qrnewpassword'] },
  logout: { path: '/api/user/logout', field: 'param', params: [], signInAgain: 'never' },
  cancelUser: { path: '/api/user/cancelUser', field: 'param', params: [], signInAgain: 'never' },

  // Its change to another number or address, whose page reads refusals in its own way
  getCurUserInfoForChange: { path: '/api/user/getCurUserInfo', query: lang, params: [], signInAgain: 'either' },
  sendMsgCodeForChange: {
    path: '/api/code/sendMsgCode',
    query: lang,
    params: account,
    tenant: true,
    signInAgain: 'msg',
  },
  changePhone: {
    path: '/api/user/changeAccount',
    query: lang,
    params: [...change, 'newPhone'],
    tenant: true,
    signInAgain: 'msg',
  },
  changeMailbox: {
    path: '/api/user/changeAccount',
    query: lang,
    params: [...change, 'mailbox'],
    tenant: true,
    signInAgain: 'msg',
  },

  // Sub-accounts and the categories that they manage
  queryChildUserDeviceClassify: { path: '/api/user/queryChildUserDeviceClassify', params: [] },
  createChildUser: { path: '/api/user/createChildUser', query: ['childName', 'password', 'nickName'] },
  updateChildUser: {
    path: '/api/user/updateChildUser',
    query: ['childName', 'childBusinessId', 'password', 'nickName'],
  },
  deleteChildUser: { path: '/api/user/deleteChildUser', query: ['businessId'], params: [] },
  createChildUserDeviceClassify: { path: '/api/user/createChildUserDeviceClassify', query: granted },
  deleteChildUserDeviceClassify: { path: '/api/user/deleteChildUserDeviceClassify', query: granted },

  // WeChat, and messages to the maker
  updateUserOpenId: { path: '/api/user/updateUserOpenId', params: ['wxOpenId', 'wxUnionid'] },
  createLiuYan: {
    path: '/api/user/createLiuYan',
    query: ['lianXiFangShi', 'yiJian'],
    text: '',
    plain: true,
    signInAgain: 'msgChinese',
  },
} satisfies Record<string, Endpoint>;

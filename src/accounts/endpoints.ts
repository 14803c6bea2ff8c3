/** Every call of the back end that accounts make, and how each differs: what it sends, and what tells that the sign-in has expired. */
import type { Endpoint } from '../shell/backEnd/rest';

const lang = ['lang'];
const question = { signInAgain: 'never', isRepeatable: true } as const;
const account = ['dianHuaQuHao', 'phone'];
const newPassword = ['newpassword', 'qrnewpassword'];
/** A code that was sent to the account proves whose it is. */
const proven = { query: lang, tenant: true, signInAgain: 'msgChinese', isUnseen: true } as const;
const changeAccount = { ...proven, path: '/api/user/changeAccount', signInAgain: 'msg' } as const;
const change = ['type', 'oldDianHuaQuHao', 'oldPhone', 'oldMsgCode', 'newDianHuaQuHao', 'newMsgCode'];
const granted = ['classifyBusinessId', 'childBusinessId'];

export const endpoints = {
  // Getting in
  setLanguage: { ...question, path: '/api/user/setLanguage', query: lang, token: false },
  login: {
    path: '/api/user/login',
    query: lang,
    params: [...account, 'password', 'locale'],
    tenant: true,
    token: false,
    signInAgain: 'msg',
    isRepeatable: true,
  },
  /** Succeeds when nobody has the account. */
  getUserByAccount: { ...question, path: '/api/user/getUserByAccount', query: ['account', 'tenantId'] },
  sendMsgCode: { path: '/api/code/sendMsgCode', query: lang, params: account, tenant: true, signInAgain: 'msgChinese' },
  register: { ...proven, path: '/api/user/register', params: [...account, 'msgCode', 'region', 'password'] },
  getBackPassword: { ...proven, path: '/api/user/getBackPassword', params: [...account, 'msgCode', ...newPassword] },

  // One's own account
  getCurUserInfo: { path: '/api/user/getCurUserInfo', params: [], isRepeatable: true },
  updatePassword: { path: '/api/user/updatePassword', params: ['oldpassword', ...newPassword], isUnseen: true },
  logout: { path: '/api/user/logout', field: 'param', params: [], signInAgain: 'never' },
  cancelUser: { path: '/api/user/cancelUser', field: 'param', params: [], isUnseen: true },

  // Its change to another number or address, whose page reads refusals in its own way
  getCurUserInfoForChange: { path: '/api/user/getCurUserInfo', query: lang, params: [], signInAgain: 'either' },
  sendMsgCodeForChange: {
    path: '/api/code/sendMsgCode',
    query: lang,
    params: account,
    tenant: true,
    signInAgain: 'msg',
  },
  changePhone: { ...changeAccount, params: [...change, 'newPhone'] },
  changeMailbox: { ...changeAccount, params: [...change, 'mailbox'] },

  // Sub-accounts and the categories that they manage
  queryChildUserDeviceClassify: { path: '/api/user/queryChildUserDeviceClassify', params: [] },
  createChildUser: { path: '/api/user/createChildUser', query: ['childName', 'password', 'nickName'], isUnseen: true },
  updateChildUser: {
    path: '/api/user/updateChildUser',
    query: ['childName', 'childBusinessId', 'password', 'nickName'],
    isUnseen: true,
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

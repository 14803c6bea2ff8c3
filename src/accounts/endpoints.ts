/** Every call of the back end that accounts make, and how each differs: what it sends, and what tells that the sign-in has expired. */
import type { Endpoint } from '../shell/backEnd/rest';

const langQuery = ['lang'];
const readOnlyOptions = { signInExpiryField: 'never', isRepeatable: true } as const;
const accountParams = ['dianHuaQuHao', 'phone'];
const newPasswordParams = ['newpassword', 'qrnewpassword'];
/** A code that was sent to the account proves whose it is. */
const verifiedByCode = {
  query: langQuery,
  sendsTenantId: true,
  signInExpiryField: 'msgChinese',
  hasNoVisibleResult: true,
} as const;
const changeAccountOptions = { ...verifiedByCode, path: '/api/user/changeAccount', signInExpiryField: 'msg' } as const;
const changeAccountParams = ['type', 'oldDianHuaQuHao', 'oldPhone', 'oldMsgCode', 'newDianHuaQuHao', 'newMsgCode'];
const categoryGrantQuery = ['classifyBusinessId', 'childBusinessId'];

export const endpoints = {
  // Getting in
  setLanguage: { ...readOnlyOptions, path: '/api/user/setLanguage', query: langQuery, sendsToken: false },
  login: {
    path: '/api/user/login',
    query: langQuery,
    params: [...accountParams, 'password', 'locale'],
    sendsTenantId: true,
    sendsToken: false,
    signInExpiryField: 'msg',
    isRepeatable: true,
  },
  /** Succeeds when nobody has the account. */
  getUserByAccount: { ...readOnlyOptions, path: '/api/user/getUserByAccount', query: ['account', 'tenantId'] },
  sendMsgCode: {
    path: '/api/code/sendMsgCode',
    query: langQuery,
    params: accountParams,
    sendsTenantId: true,
    signInExpiryField: 'msgChinese',
  },
  register: {
    ...verifiedByCode,
    path: '/api/user/register',
    params: [...accountParams, 'msgCode', 'region', 'password'],
  },
  getBackPassword: {
    ...verifiedByCode,
    path: '/api/user/getBackPassword',
    params: [...accountParams, 'msgCode', ...newPasswordParams],
  },

  // One's own account
  getCurUserInfo: { path: '/api/user/getCurUserInfo', params: [], isRepeatable: true },
  updatePassword: {
    path: '/api/user/updatePassword',
    params: ['oldpassword', ...newPasswordParams],
    hasNoVisibleResult: true,
  },
  logout: { path: '/api/user/logout', field: 'param', params: [], signInExpiryField: 'never' },
  cancelUser: { path: '/api/user/cancelUser', field: 'param', params: [], hasNoVisibleResult: true },

  // Its change to another number or address, whose page reads refusals in its own way
  getCurUserInfoForChange: {
    path: '/api/user/getCurUserInfo',
    query: langQuery,
    params: [],
    signInExpiryField: 'either',
  },
  sendMsgCodeForChange: {
    path: '/api/code/sendMsgCode',
    query: langQuery,
    params: accountParams,
    sendsTenantId: true,
    signInExpiryField: 'msg',
  },
  changePhone: { ...changeAccountOptions, params: [...changeAccountParams, 'newPhone'] },
  changeMailbox: { ...changeAccountOptions, params: [...changeAccountParams, 'mailbox'] },

  // Sub-accounts and the categories that they manage
  queryChildUserDeviceClassify: { path: '/api/user/queryChildUserDeviceClassify', params: [] },
  createChildUser: {
    path: '/api/user/createChildUser',
    query: ['childName', 'password', 'nickName'],
    hasNoVisibleResult: true,
  },
  updateChildUser: {
    path: '/api/user/updateChildUser',
    query: ['childName', 'childBusinessId', 'password', 'nickName'],
    hasNoVisibleResult: true,
  },
  deleteChildUser: { path: '/api/user/deleteChildUser', query: ['businessId'], params: [] },
  createChildUserDeviceClassify: { path: '/api/user/createChildUserDeviceClassify', query: categoryGrantQuery },
  deleteChildUserDeviceClassify: { path: '/api/user/deleteChildUserDeviceClassify', query: categoryGrantQuery },

  // WeChat, and messages to the maker
  updateUserOpenId: { path: '/api/user/updateUserOpenId', params: ['wxOpenId', 'wxUnionid'] },
  createLiuYan: {
    path: '/api/user/createLiuYan',
    query: ['lianXiFangShi', 'yiJian'],
    text: '',
    isUnencrypted: true,
    signInExpiryField: 'msgChinese',
  },
} satisfies Record<string, Endpoint>;

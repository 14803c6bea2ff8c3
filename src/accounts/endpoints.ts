/** The back end's endpoints for accounts: sign-in, registration, profile, sub-accounts, WeChat and feedback. */
import type { Endpoint } from '../shell/backEnd/rest';

const langQuery = ['lang'];
const readOnlyOptions = { signInExpiryField: 'none', isRepeatable: true } as const;
const accountParams = ['dianHuaQuHao', 'phone'];
const newPasswordParams = ['newpassword', 'qrnewpassword'];
/** For requests that contain a verification code. */
const codeVerifiedOptions = {
  query: langQuery,
  sendsTenantId: true,
  signInExpiryField: 'msgChinese',
  alertsIfUnanswered: true,
} as const;
const changeAccountOptions = {
  ...codeVerifiedOptions,
  path: '/api/user/changeAccount',
  signInExpiryField: 'msg',
} as const;
const changeAccountParams = ['type', 'oldDianHuaQuHao', 'oldPhone', 'oldMsgCode', 'newDianHuaQuHao', 'newMsgCode'];
const categoryGrantQuery = ['classifyBusinessId', 'childBusinessId'];

export const endpoints = {
  // Sign-in and registration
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
  /** Succeeds if the account is not registered. */
  getUserByAccount: { ...readOnlyOptions, path: '/api/user/getUserByAccount', query: ['account', 'tenantId'] },
  sendMsgCode: {
    path: '/api/code/sendMsgCode',
    query: langQuery,
    params: accountParams,
    sendsTenantId: true,
    signInExpiryField: 'msgChinese',
    alertsIfUnanswered: true,
  },
  register: {
    ...codeVerifiedOptions,
    path: '/api/user/register',
    params: [...accountParams, 'msgCode', 'region', 'password'],
  },
  /** Sets a new password after the user has forgotten the old one. */
  getBackPassword: {
    ...codeVerifiedOptions,
    path: '/api/user/getBackPassword',
    params: [...accountParams, 'msgCode', ...newPasswordParams],
  },

  // The signed-in account
  getCurUserInfo: { path: '/api/user/getCurUserInfo', params: [], isRepeatable: true },
  updatePassword: {
    path: '/api/user/updatePassword',
    params: ['oldpassword', ...newPasswordParams],
    alertsIfUnanswered: true,
  },
  logout: {
    path: '/api/user/logout',
    field: 'param',
    params: [],
    signInExpiryField: 'none',
    alertsIfUnanswered: true,
  },
  cancelUser: { path: '/api/user/cancelUser', field: 'param', params: [], alertsIfUnanswered: true },

  // Changing the account's phone number or e-mail address. These requests report an expired sign-in in other fields.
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
    alertsIfUnanswered: true,
  },
  changePhone: { ...changeAccountOptions, params: [...changeAccountParams, 'newPhone'] },
  changeMailbox: { ...changeAccountOptions, params: [...changeAccountParams, 'mailbox'] },

  // Sub-accounts and the categories that they may use
  queryChildUserDeviceClassify: { path: '/api/user/queryChildUserDeviceClassify', params: [] },
  createChildUser: {
    path: '/api/user/createChildUser',
    query: ['childName', 'password', 'nickName'],
    alertsIfUnanswered: true,
  },
  updateChildUser: {
    path: '/api/user/updateChildUser',
    query: ['childName', 'childBusinessId', 'password', 'nickName'],
    alertsIfUnanswered: true,
  },
  deleteChildUser: { path: '/api/user/deleteChildUser', query: ['businessId'], params: [] },
  createChildUserDeviceClassify: { path: '/api/user/createChildUserDeviceClassify', query: categoryGrantQuery },
  deleteChildUserDeviceClassify: { path: '/api/user/deleteChildUserDeviceClassify', query: categoryGrantQuery },

  // WeChat and feedback
  updateUserOpenId: { path: '/api/user/updateUserOpenId', params: ['wxOpenId', 'wxUnionid'] },
  /** Sends feedback (`yiJian`) with contact details (`lianXiFangShi`) to the manufacturer. */
  createLiuYan: {
    path: '/api/user/createLiuYan',
    query: ['lianXiFangShi', 'yiJian'],
    text: '',
    isUnencrypted: true,
    signInExpiryField: 'msgChinese',
    alertsIfUnanswered: true,
  },
} satisfies Record<string, Endpoint>;

/** The types of the back end's endpoints, and the messages that they return. */
import type { Clock } from '../clock.mts';
import type { Account, Store } from './store.mts';

/** The messages in the responses. The app shows them to the user. */
export const messages = {
  done: ['Successful', '操作成功'],
  codeSent: ['The verification code has been sent', '验证码已发送'],
  registered: ['Registered', '注册成功'],
  passwordChanged: ['The password has been changed', '密码修改成功'],
  accountChanged: ['The account has been changed', '账号更换成功'],
  added: ['The device has been added', '设备添加成功'],
  shared: ['The device has been shared', '设备分享成功'],
  moved: ['Moved', '移动成功'],
  deleted: ['Deleted', '删除成功'],
  renamed: ['The name has been changed', '名称修改成功'],
  saved: ['Saved', '保存成功'],
  thanks: ['Thank you for your message', '留言成功，感谢您的反馈'],

  signInAgain: ['Please login again', '请重新登录'],
  visitor: ['Please register to do this', '请注册账号后再操作'],
  unreadable: ['The request cannot be read', '请求参数无法读取'],
  missing: ['The request is incomplete', '请求参数不完整'],
  wrongPassword: ['Wrong account or password', '账号或密码错误'],
  wrongOldPassword: ['The old password is wrong', '旧密码错误'],
  emptyPassword: ['The password must not be empty', '密码不能为空'],
  unequalPasswords: ['The passwords are not the same', '两次密码输入不一致'],
  wrongCode: ['The verification code is wrong', '验证码错误'],
  noAccount: ['The account does not exist', '账号不存在'],
  taken: ['The account already exists', '账号已存在'],
  lettersOnly: ['The account may only hold letters', '账号只能由字母构成'],
  emptyName: ['The name must not be empty', '名称不能为空'],
  noDevice: ['The device does not exist', '设备不存在'],
  noRecord: ['The record does not exist', '记录不存在'],
  boundBefore: ['The device already belongs to an account', '该设备已被绑定'],
  notForSale: ['This is not for sale', '该产品不存在'],
  noPhoneNumber: ['This is no phone number', '电话号码格式不正确'],
  noMailbox: ['This is no e-mail address', '邮箱格式不正确'],
  listedBefore: ['This receiver is already on the list', '该接收人已存在'],
  noCategory: ['The category does not exist', '分类不存在'],
  lastCategory: ['Move the devices first: this is the last category', '这是最后一个分类，请先移走设备'],
  notYours: ['Only the owner can do this', '只有设备所有者可以操作'],
  ownClock: ['You cannot pair with yourself', '不能与自己配对'],
  noClock: ['This account has no such clock', '对方账号下没有此类设备'],
  pairedBefore: ['One of the clocks is already paired', '设备已存在互动关系'],
  ownAccount: ['You cannot share with yourself', '不能分享给自己'],
  sharedBefore: ['The device is already shared with this account', '该设备已分享给此账号'],
} satisfies Record<string, [english: string, chinese: string]>;

export type MessageKey = keyof typeof messages;

/** Thrown by an endpoint to reject a request. The response then contains the message. */
export class ApiError extends Error {
  constructor(readonly messageKey: MessageKey) {
    super(messageKey);
  }
}

/** The parts of the sandbox that the endpoints use. */
export interface Services {
  store: Store;
  clock: Clock;
  publish(topic: string, text: string): void;
  /** Prints a line for the developer who runs the sandbox. */
  print(line: string): void;
}

/** A request, with functions to read its values and to create the response. */
interface Call extends Services {
  token: string;
  /** Whether the texts in the response are in English. Otherwise, they are in Chinese. */
  isEnglish: boolean;
  /** Returns the values of these keys in the query string. Rejects the request if a key is missing. */
  readQuery<K extends string>(...keys: K[]): Record<K, string>;
  /** Returns the value of this key in the query string, or `undefined` if the key is missing. */
  readOptionalQuery(key: string): string | undefined;
  /** Returns the values of these keys in the parameters, as texts. Rejects the request if a key is missing. */
  readParams<K extends string>(...keys: K[]): Record<K, string>;
  /** Returns all parameters, as an object or a list. Rejects the request if the parameters can't be read. */
  readAllParams(): unknown;
  /** Creates the body of a successful response, in the format of nearly all endpoints. */
  successResponse(result?: unknown, messageKey?: MessageKey): object;
}

/** A request from a signed-in user. */
export interface SignedInCall extends Call {
  account: Account;
}

/** Functions that handle requests. The key is the path of a POST request, or "GET " and the path of a GET request. */
export interface Endpoints {
  /** For everybody, with or without a valid token. */
  anyone?: Record<string, (call: Call) => unknown>;
  /** For signed-in users, including the visitor account. */
  signedIn?: Record<string, (call: SignedInCall) => unknown>;
  /** For signed-in users, except for the visitor account. */
  members?: Record<string, (call: SignedInCall) => unknown>;
}

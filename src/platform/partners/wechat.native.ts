/** The WeChat app, as a phone without its SDK knows it: not installed. A build that has the SDK puts it here. */
import type { Wechat } from './wechat';

export const wechat = {
  registerApp: async () => undefined,
  isWXAppInstalled: async () => false,
  authorise: () => Promise.reject(new Error('')),
  pay: () => Promise.reject(new Error('')),
} satisfies Wechat;

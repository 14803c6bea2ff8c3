/**
 * A stand-in for the WeChat SDK, which this build doesn't include: WeChat counts as not installed. A build with the SDK
 * replaces this file.
 */
import type { Wechat } from './wechat';

export const wechat = {
  registerApp: async () => undefined,
  isWXAppInstalled: async () => false,
  authorise: () => Promise.reject(new Error('')),
  pay: () => Promise.reject(new Error('')),
} satisfies Wechat;

/** The WeChat app, as far as this one speaks with it; in a browser the sandbox plays it. */
import { askPhone } from '../askPhone';
import type { PaymentRequest } from '../phoneWire';

export interface Wechat {
  registerApp(appId: string, universalLink: string): Promise<unknown>;
  isWXAppInstalled(): Promise<boolean>;
  /** Hands the user over to WeChat and gives the authorisation code. Fails with WeChat's own words, or with an empty text. */
  authorise(scope: string, state: string): Promise<string>;
  /** Hands the user over to pay an order. `errCode` 0 is paid. */
  pay(request: PaymentRequest): Promise<{ errCode: number | string }>;
}

export const wechat = {
  registerApp: (appId, universalLink) => askPhone('wechat.register', { appId, universalLink }),
  isWXAppInstalled: () => askPhone('wechat.isInstalled', {}),
  authorise: (scope, state) => askPhone('wechat.authorise', { scope, state }),
  pay: request => askPhone('wechat.pay', request),
} satisfies Wechat;

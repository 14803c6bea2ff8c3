/** Sign-in and payment with the WeChat app. In a browser, the sandbox simulates it. */
import { callSimulatedPhone } from '../callSimulatedPhone';
import type { PaymentRequest } from '../phoneProtocol';

export interface Wechat {
  registerApp(appId: string, universalLink: string): Promise<unknown>;
  isWXAppInstalled(): Promise<boolean>;
  /**
   * Opens WeChat and resolves to the authorization code. Rejects with WeChat's error message, or with an empty text.
   */
  authorise(scope: string, state: string): Promise<string>;
  /** Opens WeChat to pay an order. `errCode` is 0 for a paid order. */
  pay(request: PaymentRequest): Promise<{ errCode: number | string }>;
}

export const wechat = {
  registerApp: (appId, universalLink) => callSimulatedPhone('wechat.register', { appId, universalLink }),
  isWXAppInstalled: () => callSimulatedPhone('wechat.isInstalled', {}),
  authorise: (scope, state) => callSimulatedPhone('wechat.authorise', { scope, state }),
  pay: request => callSimulatedPhone('wechat.pay', request),
} satisfies Wechat;

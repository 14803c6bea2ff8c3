/** The WeChat app, as far as this one speaks with it; in a browser the sandbox plays it. */
import { askPhone } from './phoneSocket';

export interface Wechat {
  registerApp(appId: string, universalLink: string): Promise<unknown>;
  isWXAppInstalled(): Promise<boolean>;
  /** Hands the user over to WeChat and gives the authorisation code. Fails with WeChat's own words, or with an empty text. */
  authorise(scope: string, state: string): Promise<string>;
}

export const wechat = {
  registerApp: (appId, universalLink) => askPhone('wechat.register', { appId, universalLink }),
  isWXAppInstalled: () => askPhone('wechat.isInstalled', {}),
  authorise: (scope, state) => askPhone('wechat.authorise', { scope, state }),
} satisfies Wechat;

/** The ad network's module, if the app was built with it. */
import { requireNativeView, requireOptionalNativeModule } from 'expo';

import type { AdModule } from './adModule';

type Native = Omit<AdModule, 'isAvailable' | 'on' | 'views'> & {
  addListener(event: string, listener: (data: unknown) => void): { remove(): void };
};

const name = 'OrvikAd';
const native = requireOptionalNativeModule<Native>(name);
const present = () => {
  if (!native) throw new Error(`${name} native module not found`);
  return native;
};

export const adModule = {
  isAvailable: async () => native !== null,
  init: async (appId, debug) => present().init(appId, debug),
  loadSplash: async codeId => present().loadSplash(codeId),
  showSplash: async () => present().showSplash(),
  loadRewardVideo: async (codeId, userId, extra) => present().loadRewardVideo(codeId, userId, extra),
  showRewardVideo: async () => present().showRewardVideo(),
  on(event, listener) {
    const subscription = native?.addListener(event, listener);
    return () => subscription?.remove();
  },
  views: native && {
    OrvikBannerView: requireNativeView(name, 'OrvikBannerView'),
    OrvikFeedView: requireNativeView(name, 'OrvikFeedView'),
  },
} satisfies AdModule;

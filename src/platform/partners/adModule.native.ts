/** The native module of the ad network, if the app was built with it. */
import { requireNativeView, requireOptionalNativeModule } from 'expo';

import type { AdModule } from './adModule';

/**
 * The omitted members are built below from the module's presence, its `addListener` and its native
 * views.
 */
type NativeAdModule = Omit<AdModule, 'isAvailable' | 'on' | 'views'> & {
  addListener(event: string, listener: (data: unknown) => void): { remove(): void };
};

const moduleName = 'OrvikAd';
/**
 * `null` if the build lacks the module, so importing this file doesn't fail. Only `isAvailable`,
 * `on` and `views` cope with that; the other functions need the module.
 */
const nativeModule = requireOptionalNativeModule<NativeAdModule>(moduleName);
const requireNativeModule = () => {
  if (!nativeModule) throw new Error(`${moduleName} native module not found`);
  return nativeModule;
};

/**
 * The functions that need the module are `async`, so a missing module reaches the caller as a
 * rejected promise and not as a synchronous exception.
 */
export const adModule = {
  isAvailable: async () => nativeModule !== null,
  init: async (appId, debug) => requireNativeModule().init(appId, debug),
  loadSplash: async codeId => requireNativeModule().loadSplash(codeId),
  showSplash: async () => requireNativeModule().showSplash(),
  loadRewardVideo: async (codeId, userId, extra) => requireNativeModule().loadRewardVideo(codeId, userId, extra),
  showRewardVideo: async () => requireNativeModule().showRewardVideo(),
  // Without the module, nothing is subscribed, and the returned function does nothing.
  on(event, listener) {
    const subscription = nativeModule?.addListener(event, listener);
    return () => subscription?.remove();
  },
  views: nativeModule && {
    OrvikBannerView: requireNativeView(moduleName, 'OrvikBannerView'),
    OrvikFeedView: requireNativeView(moduleName, 'OrvikFeedView'),
  },
} satisfies AdModule;

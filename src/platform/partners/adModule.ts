/** The ad network's module; in a browser the sandbox can play a splash ad and a rewarded video, but no ads within a page. */
import type { ComponentType } from 'react';

import { askPhone, onPhoneEvent } from '../askPhone';

export interface AdModule {
  /** An app can be built without the module. */
  isAvailable(): Promise<boolean>;
  init(appId: string, debug: boolean): Promise<boolean>;
  loadSplash(codeId: string): Promise<unknown>;
  showSplash(): Promise<unknown>;
  loadRewardVideo(codeId: string, userId: string, extra: string): Promise<unknown>;
  showRewardVideo(): Promise<unknown>;
  /** Gives the function that ends it. */
  on(event: string, listener: (data: unknown) => void): () => void;
  /** Ads within a page. */
  readonly views: Record<'OrvikBannerView' | 'OrvikFeedView', ComponentType<Record<string, unknown>>> | null;
}

let splashCodeId = '';
let rewardVideo = { codeId: '', userId: '', extra: '' };

export const adModule = {
  isAvailable: () => askPhone('ads.isAvailable', {}).catch(() => false),
  init: (appId, debug) => askPhone('ads.init', { appId, debug }),
  loadSplash: async codeId => void (splashCodeId = codeId),
  showSplash: () => askPhone('ads.splash', { codeId: splashCodeId }),
  loadRewardVideo: async (codeId, userId, extra) => void (rewardVideo = { codeId, userId, extra }),
  showRewardVideo: () => askPhone('ads.reward', rewardVideo),
  on: (event, listener) => onPhoneEvent('ads.event', ({ name, data }) => name === event && listener(data)),
  views: null as AdModule['views'],
} satisfies AdModule;

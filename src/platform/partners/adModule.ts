/**
 * The native module of the ad network. In a browser, the sandbox simulates splash ads and rewarded videos, but no ads
 * within a page.
 */
import type { ComponentType } from 'react';

import { callSimulatedPhone, onPhoneEvent } from '../callSimulatedPhone';

export interface AdModule {
  /** False if the app was built without the module. */
  isAvailable(): Promise<boolean>;
  init(appId: string, debug: boolean): Promise<boolean>;
  loadSplash(codeId: string): Promise<unknown>;
  showSplash(): Promise<unknown>;
  loadRewardVideo(codeId: string, userId: string, extra: string): Promise<unknown>;
  showRewardVideo(): Promise<unknown>;
  /** Returns a function that removes the listener. */
  on(event: string, listener: (data: unknown) => void): () => void;
  /** Components for ads within a page. `null` if there are none. */
  readonly views: Record<'OrvikBannerView' | 'OrvikFeedView', ComponentType<Record<string, unknown>>> | null;
}

let splashCodeId = '';
let rewardVideo = { codeId: '', userId: '', extra: '' };

export const adModule = {
  isAvailable: () => callSimulatedPhone('ads.isAvailable', {}).catch(() => false),
  init: (appId, debug) => callSimulatedPhone('ads.init', { appId, debug }),
  loadSplash: async codeId => void (splashCodeId = codeId),
  showSplash: () => callSimulatedPhone('ads.splash', { codeId: splashCodeId }),
  loadRewardVideo: async (codeId, userId, extra) => void (rewardVideo = { codeId, userId, extra }),
  showRewardVideo: () => callSimulatedPhone('ads.reward', rewardVideo),
  on: (event, listener) =>
    onPhoneEvent('ads.event', ({ name, data }) => {
      if (name === event) listener(data);
    }),
  views: null as AdModule['views'],
} satisfies AdModule;

/** The ad network, whether or not the app was built with its module, and the splash ad that can hold the start-up cover. */
import { adModule } from '../platform/partners/adModule';
import { later } from '../platform/waiting';
import type { Subscription } from './events';
import { globals } from './globals';
import { type Endpoint, request } from './backEnd/rest';
import { settings } from './settings';

export const AdPlacementConfig = settings.ads;

export const ORVIK_AD_EVENTS = {
  SPLASH_DISMISS: 'onSplashDismiss',
  /** The user has seen a rewarded video to its end. */
  REWARD_VERIFY: 'onRewardVerify',
} as const;
type AdEvent = (typeof ORVIK_AD_EVENTS)[keyof typeof ORVIK_AD_EVENTS];

async function withModule<T>(operation: string, work: () => Promise<T>): Promise<T> {
  if (!(await adModule.isAvailable())) throw new Error(`OrvikAd native module not found (${operation})`);
  return work();
}

export const AdSdkBridge = {
  isAvailable: (): Promise<boolean> => adModule.isAvailable(),
  /** False without the module. */
  init: async (appId: string, { debug = true }: { debug?: boolean } = {}): Promise<boolean> =>
    (await adModule.isAvailable()) && adModule.init(appId, debug),
  loadSplash: (placementId: string) => withModule('loadSplash', () => adModule.loadSplash(placementId)),
  showSplash: () => withModule('showSplash', () => adModule.showSplash()),
  loadRewardVideo: (codeId: string, userId = '', extra = '') =>
    withModule('loadRewardVideo', () => adModule.loadRewardVideo(codeId, userId, extra)),
  showRewardVideo: () => withModule('showRewardVideo', () => adModule.showRewardVideo()),
  addListener: (event: AdEvent, listener: (data: unknown) => void): Subscription => ({
    remove: adModule.on(event, listener),
  }),
};

/** What the splash ad knows of the start-up cover. The root calls `stopCap` when it goes. */
export interface BootCover {
  /** Does nothing once the cover is down. */
  down(): void;
  /** Ends the timer that takes the cover down at the latest. */
  stopCap?: () => void;
}

const longestCover = 8000;
const adSwitch: Endpoint = { path: '/api/guanggao/guangGaoInfoV2', method: 'GET', token: false, isRepeatable: true };

/** At the start: is the splash ad on? The cover goes unless there is one to show. */
export async function getGuangGaoInfo(cover: BootCover): Promise<void> {
  // From here on, so that an answer that never comes holds nobody.
  cover.stopCap?.();
  cover.stopCap = later(longestCover, cover.down);
  // "andorid" is the back end's own spelling.
  const on = await request<{ isopen?: boolean; andorid?: boolean } | null>(adSwitch).catch(() => null);
  if (!on?.isopen || !on.andorid) return cover.down();
  globals.isGuangGaoOpen = true;
  await preloadSplash(cover);
}

/** At the start and after each sign-in. A splash ad that shows keeps the cover until it is closed. */
export async function preloadSplash(cover: BootCover): Promise<void> {
  try {
    if (globals.isSignedIn !== 'true' || !(await AdSdkBridge.isAvailable())) return cover.down();
    await AdSdkBridge.init(AdPlacementConfig.APP_ID);
    await AdSdkBridge.loadSplash(AdPlacementConfig.SPLASH_ID);
    await AdSdkBridge.showSplash();
    cover.stopCap?.();
  } catch {
    cover.down();
  }
}

export function handleSplashDismiss(cover: BootCover): void {
  console.log('splash ad closed');
  cover.down();
}

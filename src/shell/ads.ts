/** The ad network, whether or not the app was built with its module, and the splash ad that can hold the start-up cover. */
import { adModule } from '../platform/partners/adModule';
import { runAfter } from '../platform/timers';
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

async function runWithModule<T>(operationName: string, operation: () => Promise<T>): Promise<T> {
  if (!(await adModule.isAvailable())) throw new Error(`OrvikAd native module not found (${operationName})`);
  return operation();
}

export const AdSdkBridge = {
  isAvailable: (): Promise<boolean> => adModule.isAvailable(),
  /** False without the module. */
  init: async (appId: string, { debug = true }: { debug?: boolean } = {}): Promise<boolean> =>
    (await adModule.isAvailable()) && adModule.init(appId, debug),
  loadSplash: (placementId: string) => runWithModule('loadSplash', () => adModule.loadSplash(placementId)),
  showSplash: () => runWithModule('showSplash', () => adModule.showSplash()),
  loadRewardVideo: (codeId: string, userId = '', extra = '') =>
    runWithModule('loadRewardVideo', () => adModule.loadRewardVideo(codeId, userId, extra)),
  showRewardVideo: () => runWithModule('showRewardVideo', () => adModule.showRewardVideo()),
  addListener: (event: AdEvent, listener: (data: unknown) => void): Subscription => ({
    remove: adModule.on(event, listener),
  }),
};

/** What the splash ad knows of the start-up cover. The root calls `stopCap` when it goes. */
export interface BootCover {
  /** Does nothing once the cover is down. */
  hide(): void;
  /** Ends the timer that takes the cover down at the latest. */
  stopTimeout?: () => void;
}

const maxCoverTime = 8000;
const adSwitchEndpoint: Endpoint = {
  path: '/api/guanggao/guangGaoInfoV2',
  method: 'GET',
  sendsToken: false,
  isRepeatable: true,
};

/** At the start: is the splash ad on? The cover goes unless there is one to show. */
export async function getGuangGaoInfo(cover: BootCover): Promise<void> {
  // From here on, so that an answer that never comes holds nobody.
  cover.stopTimeout?.();
  cover.stopTimeout = runAfter(maxCoverTime, cover.hide);
  // "andorid" is the back end's own spelling.
  const adSwitch = await request<{ isopen?: boolean; andorid?: boolean } | null>(adSwitchEndpoint).catch(() => null);
  if (!adSwitch?.isopen || !adSwitch.andorid) return cover.hide();
  globals.isGuangGaoOpen = true;
  await preloadSplash(cover);
}

/** At the start and after each sign-in. A splash ad that shows keeps the cover until it is closed. */
export async function preloadSplash(cover: BootCover): Promise<void> {
  try {
    if (globals.isSignedIn !== 'true' || !(await AdSdkBridge.isAvailable())) return cover.hide();
    await AdSdkBridge.init(AdPlacementConfig.APP_ID);
    await AdSdkBridge.loadSplash(AdPlacementConfig.SPLASH_ID);
    await AdSdkBridge.showSplash();
    cover.stopTimeout?.();
  } catch {
    cover.hide();
  }
}

export function handleSplashDismiss(cover: BootCover): void {
  console.log('splash ad closed');
  cover.hide();
}

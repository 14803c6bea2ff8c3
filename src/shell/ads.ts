/**
 * The ad network, and the splash ad at the start of the app. The app also works without the ad network's native module.
 */
import { adModule } from '../platform/partners/adModule';
import { runAfter } from '../platform/timers';
import type { Subscription } from './events';
import { globals } from './globals';
import { type Endpoint, request } from './backEnd/rest';
import { settings } from './settings';

export const AdPlacementConfig = settings.ads;

export const ORVIK_AD_EVENTS = {
  SPLASH_DISMISS: 'onSplashDismiss',
  /** The user has watched a rewarded video to its end. */
  REWARD_VERIFY: 'onRewardVerify',
} as const;
type AdEvent = (typeof ORVIK_AD_EVENTS)[keyof typeof ORVIK_AD_EVENTS];

async function runWithModule<T>(operationName: string, operation: () => Promise<T>): Promise<T> {
  if (!(await adModule.isAvailable())) throw new Error(`OrvikAd native module not found (${operationName})`);
  return operation();
}

export const AdSdkBridge = {
  isAvailable: (): Promise<boolean> => adModule.isAvailable(),
  /** Resolves to `false` if the app was built without the module. */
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

/** Controls the start-up screen, which stays visible until the splash ad has closed. */
export interface BootCover {
  /** Does nothing if the start-up screen is already hidden. */
  hide(): void;
  /** Stops the timer that hides the start-up screen after `maxCoverTime`. */
  stopTimeout?: () => void;
}

/** The time after which the start-up screen is hidden if no ad has appeared, in ms. */
const maxCoverTime = 8000;
const adSwitchEndpoint: Endpoint = {
  path: '/api/guanggao/guangGaoInfoV2',
  method: 'GET',
  sendsToken: false,
  isRepeatable: true,
};

/**
 * "Get ad info": runs when the app starts. Asks the back end whether ads are on, and shows a splash ad or hides the
 * start-up screen.
 */
export async function getGuangGaoInfo(cover: BootCover): Promise<void> {
  // Start the timer before the request, because the back end may never respond.
  cover.stopTimeout?.();
  cover.stopTimeout = runAfter(maxCoverTime, cover.hide);
  // Ads are on if both fields are true. The back end writes "andorid" instead of "android".
  const adSwitch = await request<{ isopen?: boolean; andorid?: boolean } | null>(adSwitchEndpoint).catch(() => null);
  if (!adSwitch?.isopen || !adSwitch.andorid) return cover.hide();
  globals.isGuangGaoOpen = true;
  await preloadSplash(cover);
}

/**
 * Runs when the app starts and after each sign-in. Shows a splash ad, or hides the start-up screen if there is none.
 * While an ad is visible, the start-up screen stays behind it until `handleSplashDismiss`.
 */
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

/** Runs when the splash ad has closed. */
export function handleSplashDismiss(cover: BootCover): void {
  console.log('splash ad closed');
  cover.hide();
}

/** Simulates payments in WeChat, and the videos of the ad network. The user gets credits for both. */
import { setTimeout as wait } from 'node:timers/promises';

import type { PaymentRequest } from '../../src/platform/phoneProtocol.ts';
import type { CallHandlers, PhoneContext, SendEvent } from './types.mts';

export interface PaymentAndAdState {
  /** Whether the ad network's native module is installed. */
  ads: boolean;
  /**
   * What happens when the app shows a rewarded video: the user watches it to the end, the user closes it early, or
   * loading fails, either once or always.
   */
  video: 'rewarded' | 'closed' | 'failsOnce' | 'fails';
  /** The result of a WeChat payment. */
  payment: 'paid' | 'cancelled' | 'failed';
}

/** Values of WeChat's `errCode`. */
const errCodes = { paid: 0, unknownOrder: -1, cancelled: -2 };

export function simulatePaymentsAndAds(
  context: PhoneContext,
  state: PaymentAndAdState,
  sendToAllTabs: SendEvent,
  setInBackground: (background: boolean) => void,
) {
  const runAfter = (ms: number, callback: () => void) => setTimeout(callback, ms).unref();
  const sendAdEvent = (name: string) => sendToAllTabs('ads.event', { name, data: null });
  const loadAd = async () => {
    if (!state.ads) throw new Error('The ad module is missing');
    await wait(300);
  };

  const ads: CallHandlers<'ads'> = {
    'ads.isAvailable': () => state.ads,
    'ads.init': () => state.ads,
    'ads.splash': async () => {
      await loadAd();
      runAfter(2000, () => sendAdEvent('onSplashDismiss'));
      return true;
    },
    /** Shows a video for which the user gets credits. */
    'ads.reward': async ({ codeId, userId, extra }) => {
      context.log({ kind: 'video', codeId, userId, extra });
      await loadAd();
      const outcome = state.video;
      if (outcome === 'failsOnce') state.video = 'rewarded';
      if (outcome === 'failsOnce' || outcome === 'fails') throw new Error('No video is to be had');
      if (outcome === 'closed') {
        // The native module sends no event when the user closes a video early. The app only notices its return to the
        // foreground.
        runAfter(100, () => setInBackground(true));
        runAfter(1000, () => setInBackground(false));
        return true;
      }
      runAfter(3000, () => {
        context.partners?.onVideoWatched(userId, extra);
        sendAdEvent('onRewardVerify');
      });
      return true;
    },
  };

  async function payWithWeChat(request: PaymentRequest) {
    context.log({ kind: 'payment', ...request });
    // The user is in WeChat for a moment.
    setInBackground(true);
    await wait(600);
    setInBackground(false);
    if (state.payment === 'failed') throw new Error('The bank refused the payment');
    if (state.payment === 'cancelled') return { errCode: errCodes.cancelled };
    const isPaid = context.partners?.confirmPayment(request);
    return { errCode: isPaid ? errCodes.paid : errCodes.unknownOrder };
  }

  return { ads, payWithWeChat };
}

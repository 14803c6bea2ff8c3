/** Simulates WeChat payments and the ad network's videos. The user earns credits with both. */
import { setTimeout as wait } from 'node:timers/promises';

import type { PaymentRequest } from '../../src/platform/phoneProtocol.ts';
import type { CallHandlers, PhoneContext, SendEvent } from './types.mts';

export interface PaymentAndAdState {
  /** Whether the ad network's native module is installed. */
  ads: boolean;
  /**
   * Whether the user watches a rewarded video to its end or closes it early, or whether loading fails (once or always).
   */
  video: 'rewarded' | 'closed' | 'failsOnce' | 'fails';
  /** The result of a WeChat payment. */
  payment: 'paid' | 'cancelled' | 'failed';
}

/** Values of WeChat's `errCode`. */
const [PAID, REFUSED, CANCELLED] = [0, -1, -2];

export function simulatePaymentsAndAds(
  context: PhoneContext,
  state: PaymentAndAdState,
  sendToAllTabs: SendEvent,
  setBackground: (background: boolean) => void,
) {
  const runAfter = (ms: number, callback: () => void) => setTimeout(callback, ms).unref();
  const sendAdEvent = (name: string) => sendToAllTabs('ads.event', { name, data: null });
  const loadVideo = async () => {
    if (!state.ads) throw new Error('The ad module is missing');
    await wait(300);
  };

  const ads: CallHandlers<'ads'> = {
    'ads.isAvailable': () => state.ads,
    'ads.init': () => state.ads,
    'ads.splash': async () => {
      await loadVideo();
      runAfter(2000, () => sendAdEvent('onSplashDismiss'));
      return true;
    },
    'ads.reward': async ({ codeId, userId, extra }) => {
      context.log({ kind: 'video', codeId, userId, extra });
      await loadVideo();
      const { video } = state;
      if (video === 'failsOnce') state.video = 'rewarded';
      if (video === 'failsOnce' || video === 'fails') throw new Error('No video is to be had');
      if (video === 'closed') {
        // The native module doesn't report a closed video. The app only notices that it returns to the foreground.
        runAfter(100, () => setBackground(true));
        runAfter(1000, () => setBackground(false));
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
    setBackground(true);
    await wait(600);
    setBackground(false);
    if (state.payment === 'failed') throw new Error('The bank refused the payment');
    if (state.payment === 'cancelled') return { errCode: CANCELLED };
    return { errCode: context.partners?.confirmPayment(request) ? PAID : REFUSED };
  }

  return { ads, payWithWeChat };
}

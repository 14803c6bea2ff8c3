/** Where credits come from: a payment in WeChat, and the ad network's videos. */
import { setTimeout as wait } from 'node:timers/promises';

import type { PaymentRequest } from '../../src/platform/phoneWire.ts';
import type { Answers, PhoneSurroundings, SendEvent } from './types.mts';

export interface TradeState {
  /** Whether the ad network's module is there. */
  ads: boolean;
  /** How a rewarded video goes: seen to its end, closed early, or not shown (the next time only, or never). */
  video: 'rewarded' | 'closed' | 'failsOnce' | 'fails';
  /** How a payment in WeChat ends. */
  payment: 'paid' | 'cancelled' | 'failed';
}

/** WeChat's `errCode`. */
const [PAID, REFUSED, CANCELLED] = [0, -1, -2];

/** `go` takes the app to the background, or brings it back. */
export function simulateTrade(
  surroundings: PhoneSurroundings,
  state: TradeState,
  sendToAllTabs: SendEvent,
  setBackground: (background: boolean) => void,
) {
  const runAfter = (ms: number, callback: () => void) => setTimeout(callback, ms).unref();
  const reportAdEvent = (name: string) => sendToAllTabs('ads.event', { name, data: null });
  const loadVideo = async () => {
    if (!state.ads) throw new Error('The ad module is missing');
    await wait(300);
  };

  const ads: Answers<'ads'> = {
    'ads.isAvailable': () => state.ads,
    'ads.init': () => state.ads,
    'ads.splash': async () => {
      await loadVideo();
      runAfter(2000, () => reportAdEvent('onSplashDismiss'));
      return true;
    },
    'ads.reward': async ({ codeId, userId, extra }) => {
      surroundings.log({ kind: 'video', codeId, userId, extra });
      await loadVideo();
      const { video } = state;
      if (video === 'failsOnce') state.video = 'rewarded';
      if (video === 'failsOnce' || video === 'fails') throw new Error('No video is to be had');
      if (video === 'closed') {
        // The module says nothing of it: all that the app sees is that it is in front again.
        runAfter(100, () => setBackground(true));
        runAfter(1000, () => setBackground(false));
      } else
        runAfter(3000, () => {
          surroundings.partners?.onVideoWatched(userId, extra);
          reportAdEvent('onRewardVerify');
        });
      return true;
    },
  };

  async function pay(request: PaymentRequest) {
    surroundings.log({ kind: 'payment', ...request });
    setBackground(true);
    await wait(600);
    setBackground(false);
    if (state.payment === 'failed') throw new Error('The bank refused the payment');
    if (state.payment === 'cancelled') return { errCode: CANCELLED };
    return { errCode: surroundings.partners?.confirmPayment(request) ? PAID : REFUSED };
  }

  return { ads, pay };
}

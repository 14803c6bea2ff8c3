/** Where credits come from: a payment in WeChat, and the ad network's videos. */
import { setTimeout as wait } from 'node:timers/promises';

import type { PaymentRequest } from '../../src/platform/phoneWire.ts';
import type { Answers, Surface, Tell } from './types.mts';

export interface Trade {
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
export function playTrade(desk: Surface, state: Trade, tellAll: Tell, go: (background: boolean) => void) {
  const later = (ms: number, act: () => void) => setTimeout(act, ms).unref();
  const report = (name: string) => tellAll('ads.event', { name, data: null });
  const load = async () => {
    if (!state.ads) throw new Error('The ad module is missing');
    await wait(300);
  };

  const ads: Answers<'ads'> = {
    'ads.isAvailable': () => state.ads,
    'ads.init': () => state.ads,
    'ads.splash': async () => {
      await load();
      later(2000, () => report('onSplashDismiss'));
      return true;
    },
    'ads.reward': async ({ codeId, userId, extra }) => {
      desk.log({ kind: 'video', codeId, userId, extra });
      await load();
      const { video } = state;
      if (video === 'failsOnce') state.video = 'rewarded';
      if (video === 'failsOnce' || video === 'fails') throw new Error('No video is to be had');
      if (video === 'closed') {
        // The module says nothing of it: all that the app sees is that it is in front again.
        later(100, () => go(true));
        later(1000, () => go(false));
      } else
        later(3000, () => {
          desk.partners?.watched(userId, extra);
          report('onRewardVerify');
        });
      return true;
    },
  };

  async function pay(request: PaymentRequest) {
    desk.log({ kind: 'payment', ...request });
    go(true);
    await wait(600);
    go(false);
    if (state.payment === 'failed') throw new Error('The bank refused the payment');
    if (state.payment === 'cancelled') return { errCode: CANCELLED };
    return { errCode: desk.partners?.paid(request) ? PAID : REFUSED };
  }

  return { ads, pay };
}

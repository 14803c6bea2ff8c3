/** Adds credits when WeChat Pay reports a payment, or when the ad network reports that a user has watched a video. */
import { createHash } from 'node:crypto';

import { parseMessage } from '../../devices/parts/parseMessage.mts';
import type { PartnerCallbacks } from '../../types.mts';
import type { Store } from '../store.mts';
import { creditTypes } from './catalogue.mts';

/**
 * The credits for watching a video, by `jiLiType` (kind of reward). The app chooses the kind when it starts the video.
 */
const rewards = new Map([
  ['RZ', { kind: creditTypes.logs, count: 1000 }],
  ['WXTZ', { kind: creditTypes.wechat, count: 10 }],
]);

export const createPartnerCallbacks = ({ ledger, tokens }: Store): PartnerCallbacks => ({
  confirmPayment(request) {
    const order = ledger.orders.find(
      ({ isPaid, payment }) =>
        !isPaid &&
        payment.partnerid === request.partnerId &&
        payment.prepayid === request.prepayId &&
        payment.noncestr === request.nonceStr &&
        payment.timestamp === request.timeStamp &&
        payment.sign === request.sign,
    );
    if (!order || request.package !== 'Sign=WXPay') return false;
    order.isPaid = true;
    ledger.addCredits(order.account, order.offer.kind, order.product, order.offer.quantity);
    return true;
  },

  /**
   * Adds the credits for a watched video. `userId` is the SHA-256 digest of the account's token, so that the ad network
   * never gets the token itself.
   */
  onVideoWatched(userId, extra) {
    const createDigest = (token: string) => createHash('sha256').update(token).digest('hex');
    const [, account] = [...tokens].find(([token]) => createDigest(token) === userId) ?? [];
    const { productBusinessId: product, jiLiType } = parseMessage(extra) ?? {};
    const reward = rewards.get(String(jiLiType));
    if (account && reward && typeof product === 'string')
      ledger.addCredits(account, reward.kind, product, reward.count);
  },
});

/** What WeChat Pay and the ad network tell the back end, behind the app's back. */
import { createHash } from 'node:crypto';

import { parseMessage } from '../../devices/parts/parseMessage.mts';
import type { Partners } from '../../types.mts';
import type { Store } from '../store.mts';
import { creditTypes } from './catalogue.mts';

const rewards = new Map([
  ['RZ', { kind: creditTypes.logs, count: 1000 }],
  ['WXTZ', { kind: creditTypes.wechat, count: 10 }],
]);

export const createPartners = ({ ledger, tokens }: Store): Partners => ({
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

  /** The user id is the digest of a login token, so that the ad network never holds the token itself. */
  onVideoWatched(userId, extra) {
    const [, account] =
      [...tokens].find(([token]) => createHash('sha256').update(token).digest('hex') === userId) ?? [];
    const { productBusinessId: product, jiLiType } = parseMessage(extra) ?? {};
    const reward = rewards.get(String(jiLiType));
    if (account && reward && typeof product === 'string')
      ledger.addCredits(account, reward.kind, product, reward.count);
  },
});

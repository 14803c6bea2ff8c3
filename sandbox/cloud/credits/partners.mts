/** What WeChat Pay and the ad network tell the back end, behind the app's back. */
import { createHash } from 'node:crypto';

import { read } from '../../devices/parts/reader.mts';
import type { Partners } from '../../types.mts';
import type { Store } from '../store.mts';
import { kinds } from './catalogue.mts';

const rewards = new Map([
  ['RZ', { kind: kinds.logs, count: 1000 }],
  ['WXTZ', { kind: kinds.wechat, count: 10 }],
]);

export const partnersOf = ({ ledger, tokens }: Store): Partners => ({
  paid(request) {
    const order = ledger.orders.find(
      ({ paid, payment }) =>
        !paid &&
        payment.partnerid === request.partnerId &&
        payment.prepayid === request.prepayId &&
        payment.noncestr === request.nonceStr &&
        payment.timestamp === request.timeStamp &&
        payment.sign === request.sign,
    );
    if (!order || request.package !== 'Sign=WXPay') return false;
    order.paid = true;
    ledger.add(order.account, order.offer.kind, order.product, order.offer.quantity);
    return true;
  },

  /** The user id is the digest of a login token, so that the ad network never holds the token itself. */
  watched(userId, extra) {
    const [, account] =
      [...tokens].find(([token]) => createHash('sha256').update(token).digest('hex') === userId) ?? [];
    const { productBusinessId: product, jiLiType } = read(extra) ?? {};
    const reward = rewards.get(String(jiLiType));
    if (account && reward && typeof product === 'string') ledger.add(account, reward.kind, product, reward.count);
  },
});

/** Endpoints for credits: what is left, what an export costs, what is for sale, and the orders. */
import { createDecipheriv } from 'node:crypto';

import { settings } from '../../../src/shell/settings.ts';
import { Refusal, type Calls, type OwnCall } from '../call.mts';
import { deviceOf } from '../deviceCalls.mts';
import { catalogue, kinds } from './catalogue.mts';

export const creditCalls: Calls = {
  signedIn: {
    /** Asked without a product, it gives the account's sum. */
    '/api/userDevice/getCurUserLogSurplusCount': ({ store, account, optional, done }) =>
      done(store.ledger.count(account, kinds.logs, optional('productBusinessId'))),

    '/api/userDevice/getCurUserServiceSurplusCount'({ store, account, query, done }) {
      // All three keys must be present, though the balance depends on just the type and the
      // product. A type that is not a number matches no entry and gives 0.
      const { type, productBusinessId } = query('type', 'productBusinessId', 'deviceBusinessId');
      return done(store.ledger.count(account, Number(type), productBusinessId));
    },

    /** Takes the rows of an export off the log credits for the device's product. */
    '/api/userDevice/aliRiZhiCount'({ store, account, query, done }) {
      const { mc, tp, dt, cc } = decipher(query('params').params);
      // Requiring a string of digits keeps a deduction from adding credits: "250" passes, while
      // "-250", "2.5" and the bare number 250 are refused.
      const counted = typeof cc === 'string' && /^\d+$/.test(cc);
      if (tp !== '1' || dt !== settings.deductionCode || !counted) throw new Refusal('unreadable');
      // The search is limited to bindings in the account's own categories, so nobody can deduct
      // for a device outside them.
      const categories = store.categoriesOf(account);
      // A channel's address is the device's with its number behind it.
      const held = store.bindings.find(
        b => categories.includes(b.category) && b.device.mac === String(mc).split('_')[0],
      );
      if (!held) throw new Refusal('noDevice');
      // The deduction is stored as a further, negative entry. Nothing compares it with the balance
      // first: 100 credits less 250 rows leave -150.
      store.ledger.add(account, kinds.logs, held.device.record.productBusinessId, -Number(cc));
      return done();
    },

    '/api/serviceProduct/getServiceProductByProductId'(call) {
      const kind = Number(call.query('businessType').businessType);
      // An unknown product or kind yields an empty list, not a refusal.
      const offers = isProduct(call, call.optional('productBusinessId')) ? catalogue.filter(o => o.kind === kind) : [];
      return call.done(
        offers.map(({ type, quantity, unit, validTime, price }) => ({ type, quantity, unit, validTime, price })),
      );
    },

    '/api/wxPay/searchWxpayUniOrders'({ store, account, query, done }) {
      const { currentPage, pageSize } = query('currentPage', 'pageSize');
      const [page, size] = [Number(currentPage), Number(pageSize)];
      // The negated form also catches NaN, which fails every comparison, so a page such as "x" is
      // refused. Page 2 with size 20 then slices from 20 to 40, and a page past the end is empty
      // but keeps the full total.
      if (!(page >= 1 && size >= 1)) throw new Refusal('unreadable');
      const orders = store.ledger.orders.filter(order => order.account === account);
      const records = orders.slice((page - 1) * size, page * size).map(({ placed, offer, paid }) => ({
        creatTimeStemp: placed,
        businessDesc: offer.businessDesc,
        amount: offer.price,
        state: Number(paid),
      }));
      return done({ records, total: orders.length });
    },
  },

  members: {
    'GET /api/wxPay/unifiedOrder'(call) {
      const { type, productBusinessId, deviceBusinessId } = call.query('type', 'productBusinessId', 'deviceBusinessId');
      const { record } = deviceOf(call, deviceBusinessId).device;
      // The offer's type is compared as text, so "041" does not match 41. The product must also be
      // that of the bound device.
      const offer = catalogue.find(o => String(o.type) === type);
      if (!offer || record.productBusinessId !== productBusinessId) throw new Refusal('notForSale');
      // This answer has its own shape instead of that of `done`. The order starts unpaid and adds
      // no credits here.
      return { msg: 'success', data: call.store.ledger.order(call.account, productBusinessId, offer).payment };
    },
  },
};

/**
 * Bindings of all accounts count, not just those of the caller.
 */
const isProduct = ({ store }: OwnCall, id?: string) =>
  store.bindings.some(b => b.device.record.productBusinessId === id);

/** A deduction comes enciphered in its own way, filled up with zero bytes. */
function decipher(params: string) {
  // With automatic padding, `final` would reject text that is filled up with zero bytes.
  const cipher = createDecipheriv('aes-128-cbc', settings.aesKey, settings.aesVector).setAutoPadding(false);
  try {
    const text = cipher.update(params, 'base64', 'utf8') + cipher.final('utf8');
    // The zero bytes must go because `JSON.parse` does not accept them. Spreading turns a parsed
    // null into an empty object, so the caller can destructure it and refuse the absent fields.
    return { ...(JSON.parse(text.replace(/\0+$/, '')) as Record<string, unknown>) };
  } catch {
    throw new Refusal('unreadable');
  }
}

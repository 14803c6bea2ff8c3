/** Endpoints for credits: what is left, what an export costs, what is for sale, and the orders. */
import { createDecipheriv } from 'node:crypto';

import { settings } from '../../../src/shell/settings.ts';
import { Refusal, type Endpoints, type SignedInCall } from '../endpoints.mts';
import { findBinding } from '../deviceEndpoints.mts';
import { catalogue, creditTypes } from './catalogue.mts';

export const creditEndpoints: Endpoints = {
  signedIn: {
    /** Asked without a product, it gives the account's sum. */
    '/api/userDevice/getCurUserLogSurplusCount': ({ store, account, optionalQuery, success }) =>
      success(store.ledger.getBalance(account, creditTypes.logs, optionalQuery('productBusinessId'))),

    '/api/userDevice/getCurUserServiceSurplusCount'({ store, account, query, success }) {
      const { type, productBusinessId } = query('type', 'productBusinessId', 'deviceBusinessId');
      return success(store.ledger.getBalance(account, Number(type), productBusinessId));
    },

    /** Takes the rows of an export off the log credits for the device's product. */
    '/api/userDevice/aliRiZhiCount'({ store, account, query, success }) {
      const { mc, tp, dt, cc } = decryptDeduction(query('params').params);
      const isCountValid = typeof cc === 'string' && /^\d+$/.test(cc);
      if (tp !== '1' || dt !== settings.deductionCode || !isCountValid) throw new Refusal('unreadable');
      const categories = store.listCategories(account);
      // A channel's address is the device's with its number behind it.
      const binding = store.bindings.find(
        b => categories.includes(b.category) && b.device.mac === String(mc).split('_')[0],
      );
      if (!binding) throw new Refusal('noDevice');
      store.ledger.addCredits(account, creditTypes.logs, binding.device.record.productBusinessId, -Number(cc));
      return success();
    },

    '/api/serviceProduct/getServiceProductByProductId'(call) {
      const kind = Number(call.query('businessType').businessType);
      const offers = hasProduct(call, call.optionalQuery('productBusinessId'))
        ? catalogue.filter(o => o.kind === kind)
        : [];
      return call.success(
        offers.map(({ type, quantity, unit, validTime, price }) => ({ type, quantity, unit, validTime, price })),
      );
    },

    '/api/wxPay/searchWxpayUniOrders'({ store, account, query, success }) {
      const { currentPage, pageSize } = query('currentPage', 'pageSize');
      const [page, size] = [Number(currentPage), Number(pageSize)];
      if (!(page >= 1 && size >= 1)) throw new Refusal('unreadable');
      const orders = store.ledger.orders.filter(order => order.account === account);
      const records = orders.slice((page - 1) * size, page * size).map(({ placedAt, offer, isPaid }) => ({
        creatTimeStemp: placedAt,
        businessDesc: offer.businessDesc,
        amount: offer.price,
        state: Number(isPaid),
      }));
      return success({ records, total: orders.length });
    },
  },

  members: {
    'GET /api/wxPay/unifiedOrder'(call) {
      const { type, productBusinessId, deviceBusinessId } = call.query('type', 'productBusinessId', 'deviceBusinessId');
      const { record } = findBinding(call, deviceBusinessId).device;
      const offer = catalogue.find(o => String(o.type) === type);
      if (!offer || record.productBusinessId !== productBusinessId) throw new Refusal('notForSale');
      return { msg: 'success', data: call.store.ledger.placeOrder(call.account, productBusinessId, offer).payment };
    },
  },
};

const hasProduct = ({ store }: SignedInCall, id?: string) =>
  store.bindings.some(b => b.device.record.productBusinessId === id);

/** A deduction comes enciphered in its own way, filled up with zero bytes. */
function decryptDeduction(params: string) {
  const decipher = createDecipheriv('aes-128-cbc', settings.aesKey, settings.aesVector).setAutoPadding(false);
  try {
    const text = decipher.update(params, 'base64', 'utf8') + decipher.final('utf8');
    return { ...(JSON.parse(text.replace(/\0+$/, '')) as Record<string, unknown>) };
  } catch {
    throw new Refusal('unreadable');
  }
}

/** Endpoints for credits: balances, deductions for exports, offers and orders. */
import { createDecipheriv } from 'node:crypto';

import { settings } from '../../../src/shell/settings.ts';
import { ApiError, type Endpoints, type SignedInCall } from '../endpoints.mts';
import { findBinding } from '../deviceEndpoints.mts';
import { catalogue, creditTypes } from './catalogue.mts';

export const creditEndpoints: Endpoints = {
  signedIn: {
    /** Returns the number of log credits for a product. Without a product, returns the sum for all products. */
    '/api/userDevice/getCurUserLogSurplusCount': ({ store, account, readOptionalQuery, successResponse }) =>
      successResponse(store.ledger.getBalance(account, creditTypes.logs, readOptionalQuery('productBusinessId'))),

    '/api/userDevice/getCurUserServiceSurplusCount'({ store, account, readQuery, successResponse }) {
      const { type, productBusinessId } = readQuery('type', 'productBusinessId', 'deviceBusinessId');
      return successResponse(store.ledger.getBalance(account, Number(type), productBusinessId));
    },

    /** Deducts log credits after an export, one for each exported row. */
    '/api/userDevice/aliRiZhiCount'({ store, account, readQuery, successResponse }) {
      const { mc: address, tp: type, dt: code, cc: count } = decryptDeduction(readQuery('params').params);
      const isCountValid = typeof count === 'string' && /^\d+$/.test(count);
      if (type !== '1' || code !== settings.deductionCode || !isCountValid) throw new ApiError('unreadable');
      // For a channel, the address consists of the MAC address of the device, "_" and the number of the channel.
      const mac = String(address).split('_')[0];
      const categories = store.listCategories(account);
      const binding = store.bindings.find(b => categories.includes(b.category) && b.device.mac === mac);
      if (!binding) throw new ApiError('noDevice');
      store.ledger.addCredits(account, creditTypes.logs, binding.device.record.productBusinessId, -Number(count));
      return successResponse();
    },

    '/api/serviceProduct/getServiceProductByProductId'(call) {
      const kind = Number(call.readQuery('businessType').businessType);
      const offers = isKnownProduct(call, call.readOptionalQuery('productBusinessId'))
        ? catalogue.filter(o => o.kind === kind)
        : [];
      return call.successResponse(
        offers.map(({ type, quantity, unit, validTime, price }) => ({ type, quantity, unit, validTime, price })),
      );
    },

    '/api/wxPay/searchWxpayUniOrders'({ store, account, readQuery, successResponse }) {
      const { currentPage, pageSize } = readQuery('currentPage', 'pageSize');
      const [page, size] = [Number(currentPage), Number(pageSize)];
      if (!(page >= 1 && size >= 1)) throw new ApiError('unreadable');
      const orders = store.ledger.orders.filter(order => order.account === account);
      const records = orders.slice((page - 1) * size, page * size).map(({ placedAt, offer, isPaid }) => ({
        creatTimeStemp: placedAt,
        businessDesc: offer.businessDesc,
        amount: offer.price,
        state: Number(isPaid),
      }));
      return successResponse({ records, total: orders.length });
    },
  },

  members: {
    'GET /api/wxPay/unifiedOrder'(call) {
      const { type, productBusinessId, deviceBusinessId } = call.readQuery(
        'type',
        'productBusinessId',
        'deviceBusinessId',
      );
      const { record } = findBinding(call, deviceBusinessId).device;
      const offer = catalogue.find(o => String(o.type) === type);
      if (!offer || record.productBusinessId !== productBusinessId) throw new ApiError('notForSale');
      return { msg: 'success', data: call.store.ledger.placeOrder(call.account, productBusinessId, offer).payment };
    },
  },
};

const isKnownProduct = ({ store }: SignedInCall, id?: string) =>
  store.bindings.some(b => b.device.record.productBusinessId === id);

/**
 * Decrypts the parameters of a deduction. Unlike the parameters of all other requests, they are encrypted with AES and
 * padded with zero bytes.
 */
function decryptDeduction(params: string) {
  const decipher = createDecipheriv('aes-128-cbc', settings.aesKey, settings.aesVector).setAutoPadding(false);
  try {
    const text = decipher.update(params, 'base64', 'utf8') + decipher.final('utf8');
    return { ...(JSON.parse(text.replace(/\0+$/, '')) as Record<string, unknown>) };
  } catch {
    throw new ApiError('unreadable');
  }
}

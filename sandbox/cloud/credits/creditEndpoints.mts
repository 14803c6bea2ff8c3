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

    /** Returns the number of credits of one kind for a product. */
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

    /** Returns the offers for one kind of credits. */
    '/api/serviceProduct/getServiceProductByProductId'(call) {
      const { businessType } = call.readQuery('businessType');
      const productId = call.readOptionalQuery('productBusinessId');
      if (!isKnownProduct(call, productId)) return call.successResponse([]);
      const offers = catalogue.filter(o => o.kind === Number(businessType));
      return call.successResponse(
        offers.map(({ type, quantity, unit, validTime, price }) => ({ type, quantity, unit, validTime, price })),
      );
    },

    /** Returns one page of the user's orders, newest first. */
    '/api/wxPay/searchWxpayUniOrders'({ store, account, readQuery, successResponse }) {
      const { currentPage, pageSize } = readQuery('currentPage', 'pageSize');
      const page = Number(currentPage);
      const size = Number(pageSize);
      const isValidPage = page >= 1 && size >= 1;
      if (!isValidPage) throw new ApiError('unreadable');
      const orders = store.ledger.orders.filter(order => order.account === account);
      const ordersOnPage = orders.slice((page - 1) * size, page * size);
      const records = ordersOnPage.map(({ placedAt, offer, isPaid }) => ({
        creatTimeStemp: placedAt,
        businessDesc: offer.businessDesc,
        amount: offer.price,
        state: Number(isPaid),
      }));
      return successResponse({ records, total: orders.length });
    },
  },

  members: {
    /** Places an order for credits. Returns the data with which the app starts the payment. */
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
    // The text can also be valid JSON without being an object, such as "null". The spread then creates an empty object,
    // and the caller rejects the request because of the missing fields.
    return { ...(JSON.parse(text.replace(/\0+$/, '')) as Record<string, unknown>) };
  } catch {
    throw new ApiError('unreadable');
  }
}

// @vitest-environment node
import { createCipheriv, createHash } from 'node:crypto';

import { expect, test } from 'vitest';

import { settings } from '../../../src/shell/settings.ts';
import { MAIN_ACCOUNT } from '../seed.mts';
import { setUpBackEndTests } from '../setUpBackEndTests.mts';
import { createPartnerCallbacks } from './partnerCallbacks.mts';

const setup = setUpBackEndTests();
const { simulation, request, findBindingId } = setup;
const [STORE, HEATER, FRIEND] = ['鲜切花冷库', '客厅地暖', '+86-13800138001'];

/**
 * The store is looked up at every call instead of once, so the callbacks work on the store that
 * the back end has at that moment.
 */
const createCallbacks = () => createPartnerCallbacks(setup.backEnd.services.store);
const getProductId = (name: string) => simulation.findDevice(name).record.productBusinessId;
const createDeviceQuery = (name: string) =>
  `productBusinessId=${getProductId(name)}&deviceBusinessId=${findBindingId(name)}`;
/**
 * Without a name the request carries no product, so the result is the sum over all products.
 */
const getLogCredits = (name?: string): number =>
  request(`userDevice/getCurUserLogSurplusCount${name ? `?type=1&${createDeviceQuery(name)}` : ''}`).result;
const getNoticeCredits = (type: number) =>
  request(`userDevice/getCurUserServiceSurplusCount?type=${type}&${createDeviceQuery(STORE)}`).result;
const fetchOrders = (page: number, token?: string) =>
  (request(`wxPay/searchWxpayUniOrders?currentPage=${page}&pageSize=20`, null, token).result as { records: object[] })
    .records;

// The expected balances in these tests hold only if each test starts from fresh data: the last one
// expects 1000 log credits for the same product that ends at -250 in the one before.
test('an order is unpaid until WeChat confirms the payment, and then adds its credits once', () => {
  const [offer] = request(`serviceProduct/getServiceProductByProductId?businessType=6&${createDeviceQuery(STORE)}`)
    .result as object[];
  expect(offer).toEqual({ type: 41, quantity: 200, unit: '次|times', validTime: 6, price: 100 });
  const { msg, data } = request(`GET wxPay/unifiedOrder?type=41&${createDeviceQuery(STORE)}`);
  expect([msg, fetchOrders(1)[0], getNoticeCredits(6)]).toMatchObject(['success', { amount: 100, state: 0 }, 0]);

  const { partnerid, prepayid, noncestr, timestamp, sign } = data;
  // The payment data has lower-case names, but `confirmPayment` compares camel-case ones, so they
  // are renamed here.
  const payment = { partnerId: partnerid, prepayId: prepayid, nonceStr: noncestr, timeStamp: timestamp, sign };
  // The forged attempt comes first to show that a failure leaves the order open. The second
  // attempt pays it, and the third fails because a paid order is no longer found.
  const results = [{ sign: 'forged' }, {}, {}].map(more =>
    createCallbacks().confirmPayment({ ...payment, package: 'Sign=WXPay', ...more }),
  );
  expect(results).toEqual([false, true, false]);
  // The 200 credits of offer 41 go to kind 6, while kind 4 and the log credits stay at 0.
  expect([fetchOrders(1)[0], getNoticeCredits(6), getNoticeCredits(4), getLogCredits(STORE)]).toMatchObject([
    { state: 1 },
    200,
    0,
    0,
  ]);

  // No offer has type 9, and the refused request must not leave an order behind. The pages below
  // therefore show 24 orders in all, 20 and 4, and none for the other account.
  expect(request(`GET wxPay/unifiedOrder?type=9&${createDeviceQuery(STORE)}`).msg).toBe('This is not for sale');
  expect([fetchOrders(1), fetchOrders(2), fetchOrders(3), fetchOrders(1, FRIEND)].map(page => page.length)).toEqual([
    20, 4, 0, 0,
  ]);
});

test("an export is deducted from the product's credits, even below 0, but only with the right code", () => {
  const deduct = (name: string, dt = settings.deductionCode) => {
    const text = JSON.stringify({ mc: simulation.findDevice(name).mac, tp: '1', dt, cc: '250' });
    const cipher = createCipheriv('aes-128-cbc', settings.aesKey, settings.aesVector).setAutoPadding(false);
    // With padding off, the length must be a multiple of 16 bytes, hence 64. The result is base64,
    // whose "+" would be read as a space in a query if it were not encoded.
    const params = cipher.update(text.padEnd(64, '\0'), 'utf8', 'base64') + cipher.final('base64');
    return request(`userDevice/aliRiZhiCount?params=${encodeURIComponent(params)}`).success;
  };
  const [sum, heater] = [getLogCredits(), getLogCredits(HEATER)];
  expect([deduct(HEATER), deduct(HEATER, '00000'), deduct(STORE)]).toEqual([true, false, true]);
  // Two of the three deductions succeed, so the sum falls by 2 × 250 = 500. The heater loses 250
  // once, which shows that the wrong code took nothing.
  expect([getLogCredits(), getLogCredits(HEATER), getLogCredits(STORE)]).toEqual([sum - 500, heater - 250, -250]);
});

test("a watched video adds credits if the user id is the digest of an account's token, but not if it is the token itself", () => {
  const digest = createHash('sha256').update(MAIN_ACCOUNT.phone).digest('hex');
  const watchVideo = (userId: string, jiLiType: string) =>
    createCallbacks().onVideoWatched(userId, JSON.stringify({ productBusinessId: getProductId(STORE), jiLiType }));
  // The first two calls add 1000 log credits and 10 WeChat credits. The third names an unknown
  // reward and the fourth gives an id that matches no digest, so neither changes the totals.
  watchVideo(digest, 'RZ');
  watchVideo(digest, 'WXTZ');
  watchVideo(digest, 'other');
  watchVideo(MAIN_ACCOUNT.phone, 'RZ');
  expect([getLogCredits(STORE), getNoticeCredits(6)]).toEqual([1000, 10]);
});

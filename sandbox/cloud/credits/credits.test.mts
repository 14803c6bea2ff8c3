// @vitest-environment node
import { createCipheriv, createHash } from 'node:crypto';

import { expect, test } from 'vitest';

import { settings } from '../../../src/shell/settings.ts';
import { MAIN } from '../seed.mts';
import { setUpCloudTests } from '../setUpCloudTests.mts';
import { createPartners } from './partners.mts';

const back = setUpCloudTests();
const { simulation, request, findBindingId } = back;
const [STORE, HEATER, FRIEND] = ['鲜切花冷库', '客厅地暖', '+86-13800138001'];

const partners = () => createPartners(back.cloud.services.store);
const productOf = (name: string) => simulation.find(name).record.productBusinessId;
const ids = (name: string) => `productBusinessId=${productOf(name)}&deviceBusinessId=${findBindingId(name)}`;
const logs = (name?: string): number =>
  request(`userDevice/getCurUserLogSurplusCount${name ? `?type=1&${ids(name)}` : ''}`).result;
const notices = (type: number) => request(`userDevice/getCurUserServiceSurplusCount?type=${type}&${ids(STORE)}`).result;
const orders = (page: number, token?: string) =>
  (request(`wxPay/searchWxpayUniOrders?currentPage=${page}&pageSize=20`, null, token).result as { records: object[] })
    .records;

test('an order is unpaid until WeChat reports it, and then credits its kind and product once', () => {
  const [offer] = request(`serviceProduct/getServiceProductByProductId?businessType=6&${ids(STORE)}`)
    .result as object[];
  expect(offer).toEqual({ type: 41, quantity: 200, unit: '次|times', validTime: 6, price: 100 });
  const { msg, data } = request(`GET wxPay/unifiedOrder?type=41&${ids(STORE)}`);
  expect([msg, orders(1)[0], notices(6)]).toMatchObject(['success', { amount: 100, state: 0 }, 0]);

  const { partnerid, prepayid, noncestr, timestamp, sign } = data;
  const payment = { partnerId: partnerid, prepayId: prepayid, nonceStr: noncestr, timeStamp: timestamp, sign };
  const tries = [{ sign: 'forged' }, {}, {}].map(more =>
    partners().confirmPayment({ ...payment, package: 'Sign=WXPay', ...more }),
  );
  expect(tries).toEqual([false, true, false]);
  expect([orders(1)[0], notices(6), notices(4), logs(STORE)]).toMatchObject([{ state: 1 }, 200, 0, 0]);

  expect(request(`GET wxPay/unifiedOrder?type=9&${ids(STORE)}`).msg).toBe('This is not for sale');
  expect([orders(1), orders(2), orders(3), orders(1, FRIEND)].map(page => page.length)).toEqual([20, 4, 0, 0]);
});

test("an export is taken off its product's credits, also below 0, but only with the right code", () => {
  const deduct = (name: string, dt = settings.deductionCode) => {
    const text = JSON.stringify({ mc: simulation.find(name).mac, tp: '1', dt, cc: '250' });
    const cipher = createCipheriv('aes-128-cbc', settings.aesKey, settings.aesVector).setAutoPadding(false);
    const params = cipher.update(text.padEnd(64, '\0'), 'utf8', 'base64') + cipher.final('base64');
    return request(`userDevice/aliRiZhiCount?params=${encodeURIComponent(params)}`).success;
  };
  const [sum, heater] = [logs(), logs(HEATER)];
  expect([deduct(HEATER), deduct(HEATER, '00000'), deduct(STORE)]).toEqual([true, false, true]);
  expect([logs(), logs(HEATER), logs(STORE)]).toEqual([sum - 500, heater - 250, -250]);
});

test('a video credits the account whose token has the digest, and nobody for the token itself', () => {
  const digest = createHash('sha256').update(MAIN.phone).digest('hex');
  const watch = (userId: string, jiLiType: string) =>
    partners().onVideoWatched(userId, JSON.stringify({ productBusinessId: productOf(STORE), jiLiType }));
  watch(digest, 'RZ');
  watch(digest, 'WXTZ');
  watch(digest, 'other');
  watch(MAIN.phone, 'RZ');
  expect([logs(STORE), notices(6)]).toEqual([1000, 10]);
});

import { beforeEach, expect, test, vi } from 'vitest';

import { adModule } from '../../platform/partners/adModule';
import { type Wechat, wechat } from '../../platform/partners/wechat';
import { alerts } from '../../shell/alerts';
import { addListener } from '../../shell/events';
import { globals } from '../../shell/globals';
import { setLanguage } from '../../shell/i18n';
import { type BackEndRequest, mockBackEnd, mockNavigation, takeToast } from '../../testing/mocks';
import { creditKinds, Purchase } from './Purchase';
import { RewardedVideo } from './RewardedVideo';

const products = '/api/serviceProduct/getServiceProductByProductId';
const order = '/api/wxPay/unifiedOrder';
const data = { appid: 'x', partnerid: 'a', prepayid: 'b', noncestr: 'c', timestamp: 'd', sign: 'e' };
const flushPromises = () => vi.advanceTimersByTimeAsync(0);

beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_250 });
  setLanguage('en');
  alerts.clear();
  takeToast();
});

async function openPurchase(kind: keyof typeof creditKinds, result: unknown = null) {
  const backEnd = mockBackEnd({ [products]: { result }, [order]: { msg: 'success', data } });
  const app: Wechat = wechat;
  const calls = {
    register: vi.spyOn(app, 'registerApp').mockResolvedValue(null),
    installed: vi.spyOn(app, 'isWXAppInstalled').mockResolvedValue(true),
    pay: vi.spyOn(app, 'pay').mockResolvedValue({ errCode: '0' }),
  };
  const screen = new Purchase(mockNavigation({ sheBeiBusinessId: 'd', productBusinessId: 'p' }), creditKinds[kind]);
  screen.mount();
  await flushPromises();
  return { screen, ...backEnd, ...calls };
}

test.each([
  ['logs', 1, 1],
  ['phone', 3, 11],
  ['sms', 4, 21],
  ['email', 5, 31],
  ['wechat', 6, 21],
] as const)('%s: with an empty list the initial type is ordered and paid', async (kind, businessType, type) => {
  const { screen, addresses, pay } = await openPurchase(kind);
  await screen.submit();
  expect(addresses).toEqual([
    `POST ${products}?businessType=${businessType}&productBusinessId=p`,
    `GET ${order}?type=${type}&productBusinessId=p&deviceBusinessId=d`,
  ]);
  expect(pay.mock.calls).toEqual([
    [{ partnerId: 'a', prepayId: 'b', nonceStr: 'c', timeStamp: 'd', package: 'Sign=WXPay', sign: 'e' }],
  ]);
});

test('nothing is ordered while no tile is marked, or none has come; after a payment one tap only resets; closing is told', async () => {
  const { screen, requests, register } = await openPurchase('wechat', [{ type: 41 }]);
  await screen.submit();
  expect([takeToast(), register.mock.calls]).toEqual(['Not selected', []]);
  const early = new Purchase(mockNavigation({}), creditKinds.logs);
  early.mount();
  await early.submit();
  early.unmount();
  expect([takeToast(), register.mock.calls]).toEqual(['Not selected', []]);
  screen.state.selectType = screen.state.services![0]!.type;
  await screen.submit();
  expect([takeToast(), screen.state.jiXuGouMai]).toEqual(['Payment completed', true]);
  await screen.submit();
  expect([
    requests.filter(({ path }) => path === order).map(({ query }) => query.type),
    screen.state.jiXuGouMai,
  ]).toEqual([['41'], false]);

  const told = vi.fn<() => void>();
  const listening = addListener('refGouMaiPinCi', told);
  screen.unmount();
  listening.remove();
  expect(told).toHaveBeenCalledOnce();
});

test('taps on "Submit" while the order is under way are the same purchase, unless it is lost', async () => {
  const { screen, answers, pay } = await openPurchase('logs');
  const countPayments = async (answersAfter: number, ...taps: number[]) => {
    pay.mockClear();
    answers[order] = () => new Promise(resolve => setTimeout(() => resolve({ msg: 'success', data }), answersAfter));
    for (const after of taps) {
      await vi.advanceTimersByTimeAsync(after);
      void screen.submit();
    }
    await vi.advanceTimersByTimeAsync(30_000);
    screen.state.jiXuGouMai = false;
    return pay.mock.calls.length;
  };
  // After a payment the next tap only makes the button ready again.
  const payments = [
    await countPayments(2000, 0, 400, 1000),
    await countPayments(2000, 0, 3000, 400),
    await countPayments(12_000, 0, 11_000),
  ];
  expect(payments).toEqual([1, 2, 1]);
});

test('a product that is no longer marked is not paid, and a tap for the other one is a purchase of its own', async () => {
  const { screen, answers, pay } = await openPurchase('logs', [{ type: 1 }, { type: 2 }]);
  answers[order] = ({ query }: BackEndRequest) =>
    new Promise(resolve => setTimeout(() => resolve({ msg: 'success', data: { ...data, sign: query.type } }), 2000));
  const paidTypes = async (...marked: string[]) => {
    pay.mockClear();
    for (const selectType of marked) {
      screen.state.selectType = selectType;
      void screen.submit();
      await vi.advanceTimersByTimeAsync(500);
    }
    screen.state.selectType = '2';
    await vi.advanceTimersByTimeAsync(3000);
    screen.state.jiXuGouMai = false;
    return pay.mock.calls.map(([{ sign }]) => sign);
  };
  expect([await paidTypes('1'), await paidTypes('1', '2')]).toEqual([[], ['2']]);
});

test.each<[string, (mocks: Awaited<ReturnType<typeof openPurchase>>) => unknown, string | undefined]>([
  ['register', d => d.register.mockRejectedValue(new Error('why')), 'Exception occurred when open wechat：why'],
  ['not installed', d => d.installed.mockResolvedValue(false), 'Please install wechat'],
  ['installed check', d => d.installed.mockRejectedValue(new Error('why')), undefined],
  ['order refused', d => (d.answers[order] = { msg: 'Please login again', data }), 'Please login again'],
  ['order lost', d => delete d.answers[order], undefined],
  ['order without data', d => (d.answers[order] = { msg: 'success' }), undefined],
  ['cancelled', d => d.pay.mockResolvedValue({ errCode: -2 }), undefined],
  ['payment', d => d.pay.mockRejectedValue(new Error('why')), 'Payment failed Error: why'],
])('a purchase that ends at: %s', async (_, arrangeFailure, expectedText) => {
  const mocks = await openPurchase('logs');
  arrangeFailure(mocks);
  await mocks.screen.submit();
  expect(alerts[0] ? alerts[0].title + alerts[0].message : takeToast()).toBe(expectedText);
  expect(mocks.screen.state.jiXuGouMai).toBe(false);
});

test.each([
  ['abc', 'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad'],
  ['', ''],
])('the ad network gets the digest of the token %j, never the token', async (token, userId) => {
  globals.headerToken = token;
  vi.spyOn(adModule, 'on').mockReturnValue(() => undefined);
  vi.spyOn(adModule, 'isAvailable').mockResolvedValue(true);
  vi.spyOn(adModule, 'init').mockResolvedValue(true);
  vi.spyOn(adModule, 'showRewardVideo').mockResolvedValue(true);
  const load = vi.spyOn(adModule, 'loadRewardVideo');
  const screen = new RewardedVideo(mockNavigation({ jiLiType: 'WXTZ', productBusinessId: 'p' }));
  screen.mount();
  await screen.watch.handleWatchAd();
  screen.unmount();
  expect(load.mock.lastCall).toEqual([
    '1000000000000000003',
    userId,
    `{"productBusinessId":"p","jiLiType":"WXTZ","source":"jilishipin","userId":"${userId}","ts":1700000000250}`,
  ]);
});

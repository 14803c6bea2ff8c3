/*
 * Tests buying credits through WeChat and the user id handed to the ad network. `openPurchase`
 * mounts a `Purchase` screen against a mocked back end and a mocked WeChat module, and returns
 * both, so a test can change an answer between opening and submitting. Most tests then submit and
 * compare the requests, the payment calls and the message shown. The flag `jiXuGouMai` links one
 * purchase to the next: it is true after a payment, and the next submit only clears it.
 */
import { beforeEach, expect, test, vi } from 'vitest';

import { adModule } from '../../platform/partners/adModule';
import { type Wechat, wechat } from '../../platform/partners/wechat';
import { alerts } from '../../shell/alerts';
import { addListener } from '../../shell/events';
import { globals } from '../../shell/globals';
import { setLanguage, t } from '../../shell/i18n';
import { type BackEndRequest, mockBackEnd, mockNavigation, takeToast, clearToasts } from '../../testing/mocks';
import { advanceTime, flushPromises } from '../../testing/time';
import { creditKinds, Purchase } from './Purchase';
import { RewardedVideo } from './RewardedVideo';

const productsPath = '/api/serviceProduct/getServiceProductByProductId';
const orderPath = '/api/wxPay/unifiedOrder';
/**
 * Each value is a different letter, so a mix-up of fields on the way to `pay` shows in the
 * comparison.
 */
const data = { appid: 'x', partnerid: 'a', prepayid: 'b', noncestr: 'c', timestamp: 'd', sign: 'e' };

beforeEach(() => {
  // The last test expects exactly this number as `ts`.
  vi.useFakeTimers({ now: 1_700_000_000_250 });
  setLanguage('en');
  alerts.clear();
  clearToasts();
});

/**
 * `result` is the product list that the back end returns; null stands for no listed products.
 */
async function openPurchase(kind: keyof typeof creditKinds, result: unknown = null) {
  const backEnd = mockBackEnd({ [productsPath]: { result }, [orderPath]: { msg: 'success', data } });
  const app: Wechat = wechat;
  const calls = {
    register: vi.spyOn(app, 'registerApp').mockResolvedValue(null),
    installed: vi.spyOn(app, 'isWXAppInstalled').mockResolvedValue(true),
    pay: vi.spyOn(app, 'pay').mockResolvedValue({ errCode: '0' }),
  };
  const screen = new Purchase(mockNavigation({ sheBeiBusinessId: 'd', productBusinessId: 'p' }), creditKinds[kind]);
  screen.mount();
  // Lets the product request finish, so that submitting meets the loaded list.
  await flushPromises();
  return { screen, ...backEnd, ...calls };
}

// Columns: kind of credit, `businessType` of the product request, and `type` of the order. `sms`
// and `wechat` share type 21 and differ only in `businessType`.
test.each([
  ['logs', 1, 1],
  ['phone', 3, 11],
  ['sms', 4, 21],
  ['email', 5, 31],
  ['wechat', 6, 21],
] as const)('%s: without listed products, the initial type is ordered and paid', async (kind, businessType, type) => {
  const { screen, requestLines, pay } = await openPurchase(kind);
  await screen.submit();
  // Compares the complete list, so an extra or repeated request fails the test too.
  expect(requestLines).toEqual([
    `POST ${productsPath}?businessType=${businessType}&productBusinessId=p`,
    `GET ${orderPath}?type=${type}&productBusinessId=p&deviceBusinessId=d`,
  ]);
  expect(pay.mock.calls).toEqual([
    [{ partnerId: 'a', prepayId: 'b', nonceStr: 'c', timeStamp: 'd', package: 'Sign=WXPay', sign: 'e' }],
  ]);
});

test('only a listed and selected product is ordered, and the next tap after a payment only resets the button', async () => {
  const { screen, requests, register } = await openPurchase('wechat', [{ type: 41 }]);
  await screen.submit();
  // The empty call list shows that the purchase stops before WeChat is even registered.
  expect([takeToast(), register.mock.calls]).toEqual(['Not selected', []]);
  const screenWithoutProducts = new Purchase(mockNavigation({}), creditKinds.logs);
  screenWithoutProducts.mount();
  await screenWithoutProducts.submit();
  screenWithoutProducts.unmount();
  expect([takeToast(), register.mock.calls]).toEqual(['Not selected', []]);
  // Selects what the user would tap; the order is then expected to carry 41 instead of an initial
  // type.
  screen.state.selectType = screen.state.services![0]!.type;
  await screen.submit();
  expect([takeToast(), screen.state.jiXuGouMai]).toEqual(['Payment completed', true]);
  await screen.submit();
  expect([
    requests.filter(({ path }) => path === orderPath).map(({ query }) => query.type),
    screen.state.jiXuGouMai,
  ]).toEqual([['41'], false]);

  const onCreditsChanged = vi.fn<() => void>();
  // Added after the other screen was unmounted, so the one expected call can only come from this
  // screen.
  const subscription = addListener('refGouMaiPinCi', onCreditsChanged);
  screen.unmount();
  subscription.remove();
  expect(onCreditsChanged).toHaveBeenCalledOnce();
});

test('taps on "Submit" start no second purchase while the order is being created, unless that takes too long', async () => {
  const { screen, answers, pay } = await openPurchase('logs');
  // Each tap delay counts from the tap before: 0, 400, 1000 means taps at 0, 400 and 1400 ms, all
  // before an answer at 2000 ms.
  const countPayments = async (answerDelay: number, ...tapDelays: number[]) => {
    pay.mockClear();
    answers[orderPath] = () => new Promise(resolve => setTimeout(() => resolve({ msg: 'success', data }), answerDelay));
    for (const delay of tapDelays) {
      await advanceTime(delay);
      // Not awaited, because the answer arrives only when the fake clock moves on.
      void screen.submit();
    }
    // Outlasts the slowest case, where an order made at 11 s would be answered at 23 s.
    await advanceTime(30_000);
    // Otherwise the first tap of the next case would only reset the button, and its count would be
    // one short.
    screen.state.jiXuGouMai = false;
    return pay.mock.calls.length;
  };
  // In the second case, the tap after the first payment only resets the button.
  const payments = [
    await countPayments(2000, 0, 400, 1000),
    await countPayments(2000, 0, 3000, 400),
    await countPayments(12_000, 0, 11_000),
  ];
  expect(payments).toEqual([1, 2, 1]);
});

test('an order is not paid if the user has selected another product meanwhile', async () => {
  const { screen, answers, pay } = await openPurchase('logs', [{ type: 1 }, { type: 2 }]);
  // Puts the ordered type into `sign`, which is passed on to `pay`, so each payment tells which
  // order it belongs to.
  answers[orderPath] = ({ query }: BackEndRequest) =>
    new Promise(resolve => setTimeout(() => resolve({ msg: 'success', data: { ...data, sign: query.type } }), 2000));
  const paidTypes = async (...selectedTypes: string[]) => {
    pay.mockClear();
    for (const selectType of selectedTypes) {
      screen.state.selectType = selectType;
      void screen.submit();
      await advanceTime(500);
    }
    // The change comes before any answer. With '1' alone, its order is answered at 2000 ms, when
    // '2' is selected, and isn't paid. With '1' and then '2', only the second order still matches.
    screen.state.selectType = '2';
    await advanceTime(3000);
    screen.state.jiXuGouMai = false;
    return pay.mock.calls.map(([{ sign }]) => sign);
  };
  expect([await paidTypes('1'), await paidTypes('1', '2')]).toEqual([[], ['2']]);
});

// Each row breaks one step. The last column is the alert's title and message joined, or else the
// toast; undefined means that cancelling shows nothing. The table is built before `beforeEach`
// sets the language, so the `t` call names its locale.
test.each<[string, (mocks: Awaited<ReturnType<typeof openPurchase>>) => unknown, string | undefined]>([
  ['register', mocks => mocks.register.mockRejectedValue(new Error('why')), 'Exception occurred when open wechat：why'],
  ['not installed', mocks => mocks.installed.mockResolvedValue(false), 'Please install wechat'],
  ['installed check', mocks => mocks.installed.mockRejectedValue(new Error('why')), 'Operation failed'],
  ['order refused', mocks => (mocks.answers[orderPath] = { msg: 'Please login again', data }), 'Please login again'],
  ['order lost', mocks => delete mocks.answers[orderPath], t('未收到答复', { locale: 'en' })],
  ['order without data', mocks => (mocks.answers[orderPath] = { msg: 'success' }), 'Operation failed'],
  ['cancelled', mocks => mocks.pay.mockResolvedValue({ errCode: -2 }), undefined],
  ['payment', mocks => mocks.pay.mockRejectedValue(new Error('why')), 'Payment failed Error: why'],
])('a purchase that fails at this step shows the right message: %s', async (_, arrangeFailure, expectedText) => {
  const mocks = await openPurchase('logs');
  // Runs after the screen has opened, so the product request has already succeeded and only the
  // purchase meets the failure.
  arrangeFailure(mocks);
  await mocks.screen.submit();
  expect(alerts[0] ? alerts[0].title + alerts[0].message : takeToast()).toBe(expectedText);
  // The flag must stay false, so that the next tap tries to buy again instead of just resetting
  // the button.
  expect(mocks.screen.state.jiXuGouMai).toBe(false);
});

// The expected digest is written out, not computed, so a change of the hash or its encoding fails
// the test.
test.each([
  ['abc', 'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad'],
  ['', ''],
])('the ad network gets a digest of the sign-in token %j, never the token itself', async (token, userId) => {
  globals.headerToken = token;
  vi.spyOn(adModule, 'on').mockReturnValue(() => undefined);
  vi.spyOn(adModule, 'isAvailable').mockResolvedValue(true);
  vi.spyOn(adModule, 'init').mockResolvedValue(true);
  vi.spyOn(adModule, 'showRewardVideo').mockResolvedValue(true);
  const load = vi.spyOn(adModule, 'loadRewardVideo');
  const screen = new RewardedVideo(mockNavigation({ jiLiType: 'WXTZ', productBusinessId: 'p' }));
  screen.mount();
  await screen.player.handleWatchAd();
  screen.unmount();
  // The third argument is compared as text, so the order of its JSON keys matters as well.
  expect(load.mock.lastCall).toEqual([
    '1000000000000000003',
    userId,
    `{"productBusinessId":"p","jiLiType":"WXTZ","source":"jilishipin","userId":"${userId}","ts":1700000000250}`,
  ]);
});

import { expect, test } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { setLanguage } from '../../../shell/i18n';
import { mockBackEnd, mockNavigation } from '../../../testing/mocks';
import { createOrderList } from './orders';

async function loadOrders(result: unknown) {
  const { requestLines } = mockBackEnd({ '/api/wxPay/searchWxpayUniOrders': { result } });
  const screen = new (class extends Screen {})(mockNavigation());
  screen.mount();
  const orders = createOrderList(screen);
  await orders.getLogs();
  expect(requestLines).toEqual(['POST /api/wxPay/searchWxpayUniOrders?currentPage=1&pageSize=20']);
  return orders.state;
}

test.each([
  ['日志(Logs)', '日志', 'Logs'],
  ['日志(Logs (big))', '日志', 'Logs '],
  ['{"zh":"短信(50)","en":"SMS (50)"}', '短信(50)', 'SMS (50)'],
  ['neither form', 'neither form', 'neither form'],
  ['12', '12', '12'],
  [undefined, '', ''],
])('reads the product name in both languages from the description %j', async (businessDesc, zh, en) => {
  for (const [language, product] of [['zh', zh] as const, ['en', en] as const]) {
    setLanguage(language);
    expect((await loadOrders({ records: [{ businessDesc }] })).list[0]?.product).toBe(product);
  }
});

test('shows time, amount and state, and does not treat a response without records as an empty list', async () => {
  const creatTimeStemp = new Date(2025, 2, 5, 14, 7, 9).getTime();
  const records = [990, 1000, 5].map((amount, state) => ({ creatTimeStemp, amount, state }));
  expect((await loadOrders({ records })).list.map(({ time, amount, isPaid }) => [time, amount, isPaid])).toEqual([
    ['2025-03-05 14:07:09', '￥9.9', false],
    ['2025-03-05 14:07:09', '￥10', true],
    ['2025-03-05 14:07:09', '￥0.05', false],
  ]);
  expect(await loadOrders(null)).toMatchObject({ chuShiHuaJiaZai: true, wuShuJu: false });
});

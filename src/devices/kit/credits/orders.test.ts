import { expect, test } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { speak } from '../../../shell/i18n';
import { testBackEnd, testPlace } from '../../../testing/desk';
import { orderList } from './orders';

async function loaded(result: unknown) {
  const { addresses } = testBackEnd({ '/api/wxPay/searchWxpayUniOrders': { result } });
  const screen = new (class extends Screen {})(testPlace());
  screen.begin();
  const orders = orderList(screen);
  await orders.getLogs();
  expect(addresses).toEqual(['POST /api/wxPay/searchWxpayUniOrders?currentPage=1&pageSize=20']);
  return orders.state;
}

test.each([
  ['日志(Logs)', '日志', 'Logs'],
  ['日志(Logs (big))', '日志', 'Logs '],
  ['{"zh":"短信(50)","en":"SMS (50)"}', '短信(50)', 'SMS (50)'],
  ['neither form', 'neither form', 'neither form'],
  ['12', '12', '12'],
  [undefined, '', ''],
])('the description %j', async (businessDesc, zh, en) => {
  for (const [language, product] of [['zh', zh] as const, ['en', en] as const]) {
    speak(language);
    expect((await loaded({ records: [{ businessDesc }] })).list[0]?.product).toBe(product);
  }
});

test('time, amount and state; an answer without records is none', async () => {
  const creatTimeStemp = new Date(2025, 2, 5, 14, 7, 9).getTime();
  const records = [990, 1000, 5].map((amount, state) => ({ creatTimeStemp, amount, state }));
  expect((await loaded({ records })).list.map(({ time, amount, paid }) => [time, amount, paid])).toEqual([
    ['2025-03-05 14:07:09', '￥9.9', false],
    ['2025-03-05 14:07:09', '￥10', true],
    ['2025-03-05 14:07:09', '￥0.05', false],
  ]);
  expect(await loaded(null)).toMatchObject({ chuShiHuaJiaZai: true, wuShuJu: false });
});

import { afterEach, beforeEach, expect, test } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { speak } from '../../../shell/i18n';
import { testBackEnd, testPlace } from '../../../testing/desk';
import { toasts } from '../../../widgets/overlay/overlays';
import { Schedules } from './Schedules';

const device = { businessId: 'b1', macAddress: 'AA:01', productClassifyBusinessId: 'c1' };
const schedulesPath = '/api/device/getAllDingShi';

class Page extends Screen {}

let page: Page;
beforeEach(() => speak('en'));
afterEach(() => page.end());

function open(answers: Parameters<typeof testBackEnd>[0]) {
  const backEnd = testBackEnd(answers);
  const place = testPlace<Record<string, unknown>>();
  page = new Page(place);
  const schedules = new Schedules(page, device);
  page.begin();
  return { ...backEnd, place, schedules };
}
const settle = () => new Promise(resolve => setTimeout(resolve));

test('counts: asked when the page opens and when a list above it closes', async () => {
  const loop = { businessId: 'l1', state: '0' };
  const { asked, schedules } = open({
    [schedulesPath]: ({ text = '' }) => ({
      result: text.includes('type:"2"') ? [{}] : text.includes('type:"3"') ? [loop, {}] : [{}, {}, {}],
    }),
  });
  schedules.open();
  await settle();
  const texts = ['', ',type:"2"', ',type:"3"'].map(more => `{userDeviceBusinessId:"b1"${more}}`);
  expect(asked.map(({ text }) => text)).toEqual(texts);
  expect(schedules.state).toEqual({
    dingShiQiGeShu: 3,
    yanShiGeShu: 1,
    xunHuanGeShu: 2,
    xunHuanBusinessId: 'l1',
    xunHuanInfo: loop,
  });
  emit('refDingShiGeShuList');
  emit('refYanShiGeShuList');
  emit('refSheBeiXunHuan');
  await settle();
  expect(asked.slice(3).map(({ text }) => text)).toEqual(texts);
});

test.each([
  ['none', [], '', '0', undefined],
  ['one that is off', [{ businessId: 'l1', state: 1 }], '', 'l1', { businessId: 'l1', state: 1 }],
])('loop: %s', async (_, result, badge, id, xunHuanInfo) => {
  const answers: Parameters<typeof testBackEnd>[0] = {};
  const { schedules, place } = open(answers);
  await schedules.openLoop();
  expect([place.opened, toasts.middle?.text]).toEqual([[], 'Failed to get circular information ']);
  answers[schedulesPath] = { result };
  await schedules.openLoop();
  expect(schedules.state).toMatchObject({ xunHuanGeShu: badge, xunHuanBusinessId: id, xunHuanInfo });
  expect(place.opened).toEqual([['XiuGaiJiDianQiXunHuanScreen', { deviceBusinessId: 'b1', xunHuanInfo }]]);
});

test('a tap on the loop tile finds the loop that another phone has made since, and more taps are none', async () => {
  const answers = { [schedulesPath]: { result: [] as object[] } };
  const { asked, schedules, place } = open(answers);
  await schedules.getAllXunHuan();
  const xunHuanInfo = { businessId: 'l1', state: '0' };
  answers[schedulesPath].result.push(xunHuanInfo);
  for (let taps = 0; taps < 3; taps++) void schedules.openLoop();
  await settle();
  expect(place.opened).toEqual([['XiuGaiJiDianQiXunHuanScreen', { deviceBusinessId: 'b1', xunHuanInfo }]]);
  expect(asked).toHaveLength(2);
});

test('a channel stands in the request as the family writes it, and goes with its class to the screens above', async () => {
  const { asked, place } = open({ [schedulesPath]: { result: [] } });
  const channel = new Schedules(page, device, { fenLu: 3 });
  await channel.getAllYanShi();
  channel.openDelays();
  expect(place.opened).toEqual([
    ['JiDianQiYanShiScreen', { businessId: 'b1', macAddress: 'AA:01', fenLu: '3', productClassifyBusinessId: 'c1' }],
  ]);
  await new Schedules(page, device, { fenLu: '3' }).getAllDingShi();
  expect(asked.map(({ text }) => text)).toEqual([
    '{userDeviceBusinessId:"b1",type:"2",fenLu:3}',
    '{userDeviceBusinessId:"b1",fenLu:"3"}',
  ]);
});

test('a refused count is told, an expired sign-in too, and nothing changes', async () => {
  const { schedules, place } = open({ [schedulesPath]: { success: false, errorMsg: ['Please login again'] } });
  await schedules.getAllDingShi();
  expect(toasts.middle?.text).toBe('Please login again');
  expect(place.opened).toEqual([]);
});

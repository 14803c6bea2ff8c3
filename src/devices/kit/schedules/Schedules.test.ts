import { afterEach, beforeEach, expect, test } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { setLanguage } from '../../../shell/i18n';
import { mockBackEnd, mockNavigation } from '../../../testing/mocks';
import { toasts } from '../../../widgets/overlay/overlays';
import { Schedules } from './Schedules';

const device = { businessId: 'b1', macAddress: 'AA:01', productClassifyBusinessId: 'c1' };
const schedulesPath = '/api/device/getAllDingShi';

class Page extends Screen {}

let page: Page;
beforeEach(() => setLanguage('en'));
afterEach(() => page.unmount());

function openPage(answers: Parameters<typeof mockBackEnd>[0]) {
  const backEnd = mockBackEnd(answers);
  const navigation = mockNavigation<Record<string, unknown>>();
  page = new Page(navigation);
  const schedules = new Schedules(page, device);
  page.mount();
  return { ...backEnd, navigation, schedules };
}
const waitForAnswers = () => new Promise(resolve => setTimeout(resolve));

test('loads the counts when the screen opens and when timers, delays or the loop have changed', async () => {
  const loop = { businessId: 'l1', state: '0' };
  const { requests, schedules } = openPage({
    [schedulesPath]: ({ text = '' }) => {
      if (text.includes('type:"2"')) return { result: [{}] };
      if (text.includes('type:"3"')) return { result: [loop, {}] };
      return { result: [{}, {}, {}] };
    },
  });
  schedules.load();
  await waitForAnswers();
  const texts = ['', ',type:"2"', ',type:"3"'].map(more => `{userDeviceBusinessId:"b1"${more}}`);
  expect(requests.map(({ text }) => text)).toEqual(texts);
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
  await waitForAnswers();
  expect(requests.slice(3).map(({ text }) => text)).toEqual(texts);
});

test.each([
  ['no loop', [], '', '0', undefined],
  ['a loop that is switched off', [{ businessId: 'l1', state: 1 }], '', 'l1', { businessId: 'l1', state: 1 }],
])('opens the loop editor for %s, but not without an answer', async (_, result, badge, id, xunHuanInfo) => {
  const answers: Parameters<typeof mockBackEnd>[0] = {};
  const { schedules, navigation } = openPage(answers);
  await schedules.openLoop();
  expect([navigation.openedRoutes, toasts.middle?.text]).toEqual([[], 'Failed to get circular information ']);
  answers[schedulesPath] = { result };
  await schedules.openLoop();
  expect(schedules.state).toMatchObject({ xunHuanGeShu: badge, xunHuanBusinessId: id, xunHuanInfo });
  expect(navigation.openedRoutes).toEqual([['XiuGaiJiDianQiXunHuanScreen', { deviceBusinessId: 'b1', xunHuanInfo }]]);
});

test('opens the loop that another phone has created meanwhile, and ignores further taps until then', async () => {
  const answers = { [schedulesPath]: { result: [] as object[] } };
  const { requests, schedules, navigation } = openPage(answers);
  await schedules.getAllXunHuan();
  const xunHuanInfo = { businessId: 'l1', state: '0' };
  answers[schedulesPath].result.push(xunHuanInfo);
  for (let taps = 0; taps < 3; taps++) void schedules.openLoop();
  await waitForAnswers();
  expect(navigation.openedRoutes).toEqual([['XiuGaiJiDianQiXunHuanScreen', { deviceBusinessId: 'b1', xunHuanInfo }]]);
  expect(requests).toHaveLength(2);
});

test('sends the channel as a number or text as given, and opens the lists with the channel and the product class', async () => {
  const { requests, navigation } = openPage({ [schedulesPath]: { result: [] } });
  const channel = new Schedules(page, device, { fenLu: 3 });
  await channel.getAllYanShi();
  channel.openDelays();
  expect(navigation.openedRoutes).toEqual([
    ['JiDianQiYanShiScreen', { businessId: 'b1', macAddress: 'AA:01', fenLu: '3', productClassifyBusinessId: 'c1' }],
  ]);
  await new Schedules(page, device, { fenLu: '3' }).getAllDingShi();
  expect(requests.map(({ text }) => text)).toEqual([
    '{userDeviceBusinessId:"b1",type:"2",fenLu:3}',
    '{userDeviceBusinessId:"b1",fenLu:"3"}',
  ]);
});

test('shows a refusal as a toast, and stays on the screen even if the sign-in has expired', async () => {
  const { schedules, navigation } = openPage({ [schedulesPath]: { success: false, errorMsg: ['Please login again'] } });
  await schedules.getAllDingShi();
  expect(toasts.middle?.text).toBe('Please login again');
  expect(navigation.openedRoutes).toEqual([]);
});

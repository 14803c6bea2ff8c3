import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { addListener, emit, type Subscription } from '../../../shell/events';
import { speak } from '../../../shell/i18n';
import { testBackEnd, testPlace } from '../../../testing/desk';
import { toasts } from '../../../widgets/overlay/overlays';
import { DeviceBinding, Schedules } from './deviceRest';

const device = { businessId: 'b1', macAddress: 'AA:01', nickName: 'Lamp', productClassifyBusinessId: 'c1' };
const schedulesPath = '/api/device/getAllDingShi';
const sharesPath = '/api/userDevice/getDeviceShareUsers';
const renamePath = '/api/userDevice/updateUserDeviceName';
const deletePath = '/api/userDevice/deleteUserDevice';

class Page extends Screen {
  closings: string[] = [];
  protected override close() {
    this.closings.push('closed');
  }
}

let page: Page;
let reloads: number;
let subscription: Subscription;
beforeEach(() => {
  speak('en');
  toasts.middle = undefined;
  reloads = 0;
  subscription = addListener('refSheBeiFenLei', () => void reloads++);
});
afterEach(() => {
  page.end();
  subscription.remove();
});

function open(answers: Parameters<typeof testBackEnd>[0], share = false) {
  const backEnd = testBackEnd(answers);
  const place = testPlace<Record<string, unknown>>();
  page = new Page(place);
  const binding = new DeviceBinding(page, { ...device, share });
  const schedules = new Schedules(page, device);
  page.begin();
  return { ...backEnd, place, binding, schedules };
}
const settle = () => new Promise(resolve => setTimeout(resolve));

test('counts: asked when the page opens and when a list above it closes', async () => {
  const loop = { businessId: 'l1', state: '0' };
  const { asked, binding, schedules } = open({
    [sharesPath]: { result: [{}, {}] },
    [schedulesPath]: ({ text = '' }) => ({
      result: text.includes('type:"2"') ? [{}] : text.includes('type:"3"') ? [loop, {}] : [{}, {}, {}],
    }),
  });
  binding.open();
  schedules.open();
  const texts = ['{businessId:"b1"}', '', ',type:"2"', ',type:"3"'].map((more, n) =>
    n ? `{userDeviceBusinessId:"b1"${more}}` : more,
  );
  expect(asked.map(({ text }) => text)).toEqual(texts);
  await settle();
  expect(binding.state.fenXiangRenShu).toBe(2);
  expect(schedules.state).toEqual({
    dingShiQiGeShu: 3,
    yanShiGeShu: 1,
    xunHuanGeShu: 2,
    xunHuanBusinessId: 'l1',
    xunHuanInfo: loop,
  });
  emit('refSheBeiFenXiangToRen');
  emit('refDingShiGeShuList');
  emit('refYanShiGeShuList');
  emit('refSheBeiXunHuan');
  expect(asked.slice(4).map(({ text }) => text)).toEqual(texts);
});

test.each([
  ['none', [], '', '0', undefined],
  ['one that is off', [{ businessId: 'l1', state: 1 }], '', 'l1', { businessId: 'l1', state: 1 }],
])('loop: %s', async (_, result, badge, id, xunHuanInfo) => {
  const { schedules, place } = open({ [schedulesPath]: { result } });
  schedules.openLoop();
  expect(place.opened).toEqual([]);
  expect(toasts.middle?.text).toBe('Failed to get circular information ');
  await schedules.getAllXunHuan();
  expect(schedules.state).toMatchObject({ xunHuanGeShu: badge, xunHuanBusinessId: id, xunHuanInfo });
  schedules.openLoop();
  expect(place.opened).toEqual([['XiuGaiJiDianQiXunHuanScreen', { deviceBusinessId: 'b1', xunHuanInfo }]]);
});

test('a tap on the loop tile waits for the read that is under way', async () => {
  const answers = { [schedulesPath]: { result: [] as object[] } };
  const { schedules, place } = open(answers);
  await schedules.getAllXunHuan();
  const xunHuanInfo = { businessId: 'l1', state: '0' };
  answers[schedulesPath].result.push(xunHuanInfo);
  void schedules.getAllXunHuan();
  schedules.openLoop();
  expect(place.opened).toEqual([]);
  await settle();
  expect(place.opened).toEqual([['XiuGaiJiDianQiXunHuanScreen', { deviceBusinessId: 'b1', xunHuanInfo }]]);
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

test('a shared device never asks with whom it is shared', () => {
  const { asked, binding } = open({}, true);
  binding.open();
  emit('refSheBeiFenXiangToRen');
  expect(asked).toEqual([]);
});

test('a refused count is told, an expired sign-in too, and nothing changes', async () => {
  const { schedules, place } = open({ [schedulesPath]: { success: false, errorMsg: ['Please login again'] } });
  await schedules.getAllDingShi();
  expect(toasts.middle?.text).toBe('Please login again');
  expect(place.opened).toEqual([]);
});

test.each([
  ['accepted', { successMsg: ['saved'] }, 'a"\\b', 'saved', 1],
  ['refused', { success: false, errorMsg: ['no'] }, 'Lamp', 'no', 1],
  ['unanswered', undefined, 'Lamp', undefined, 0],
])('a new name is %s', async (_, answer, shown, told, reloaded) => {
  const { binding, asked } = open({ [renamePath]: () => answer });
  Object.assign(binding.state, { isShowUpdateName: true, updateNickName: 'a"\\b' });
  await binding.xiuGaiNickName();
  expect(asked[0]?.text).toBe('{businessId:"b1",nickName:"a\\"\\\\b"}');
  expect(binding.state).toMatchObject({ isShowUpdateName: false, nickName: shown, updateNickName: 'a"\\b' });
  expect(toasts.middle?.text).toBe(told);
  expect(reloads).toBe(reloaded);
});

test('a deleted device takes its page along, with one set of closing steps', async () => {
  const { binding, place, answers } = open({ [deletePath]: { success: false, errorMsg: ['请重新登录'] } });
  await binding.shanChuSheBei();
  expect(place.opened).toEqual([['SignedOut', undefined]]);
  expect(page.isOpen).toBe(true);
  answers[deletePath] = { successMsg: ['gone'] };
  const popped = vi.spyOn(place, 'popToTop');
  await binding.shanChuSheBei();
  page.end();
  expect(page.closings).toEqual(['closed']);
  expect(popped).toHaveBeenCalledOnce();
  expect(toasts.middle?.text).toBe('gone');
});

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { addListener, emit, type Subscription } from '../../../shell/events';
import { speak } from '../../../shell/i18n';
import { openScreen, testBackEnd, testPlace } from '../../../testing/desk';
import { toasts } from '../../../widgets/overlay/overlays';
import { DeviceBinding } from './DeviceBinding';
import { followed } from './deviceOf';

const device = { businessId: 'b1', nickName: 'Lamp' };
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
  const binding = new DeviceBinding(page, followed(page, { ...device, share }));
  page.begin();
  return { ...backEnd, place, binding };
}
const settle = () => new Promise(resolve => setTimeout(resolve));

test('shares are counted when the page opens and when their list closes', async () => {
  const { asked, binding } = open({ [sharesPath]: { result: [{}, {}] } });
  binding.open();
  await settle();
  expect(binding.state.fenXiangRenShu).toBe(2);
  emit('refSheBeiFenXiangToRen');
  expect(asked.map(({ text }) => text)).toEqual(['{businessId:"b1"}', '{businessId:"b1"}']);
});

test('a shared device never asks with whom it is shared', () => {
  const { asked, binding } = open({}, true);
  binding.open();
  emit('refSheBeiFenXiangToRen');
  expect(asked).toEqual([]);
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
  expect([binding.state.isShowUpdateName, binding.nickName]).toEqual([false, shown]);
  // What was not taken stands in the dialog the next time, until the device gets a name elsewhere.
  expect(binding.offeredName).toBe('a"\\b');
  emit('renamed', { businessId: 'b1', nickName: 'Desk' });
  expect(binding.offeredName).toBe('Desk');
  expect(toasts.middle?.text).toBe(told);
  expect(reloads).toBe(reloaded);
});

test('a typo that was mended does not come back with the first, later answer', async () => {
  const answers: ((answer: object) => void)[] = [];
  const { binding } = open({ [renamePath]: () => new Promise<object>(answer => answers.push(answer)) });
  for (const name of ['Lmap', 'Lamp 2']) {
    binding.state.updateNickName = name;
    void binding.xiuGaiNickName();
  }
  for (const answer of answers.toReversed()) {
    answer({});
    await settle();
  }
  expect(binding.nickName).toBe('Lamp 2');
});

test('the pages below learn of a new name, and the list of a removal, whose page was left before the answer', async () => {
  const answers = { [renamePath]: {}, [deletePath]: {} };
  const { binding } = open(answers);
  const below = openScreen(Page, {});
  const [own, other] = [followed(below, device), followed(below, { ...device, businessId: 'b2' })];
  binding.state.updateNickName = 'Desk lamp';
  void binding.xiuGaiNickName();
  void binding.shanChuSheBei();
  page.end();
  expect(reloads).toBe(0);
  await settle();
  expect([own.nickName, other.nickName, reloads]).toEqual(['Desk lamp', 'Lamp', 2]);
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

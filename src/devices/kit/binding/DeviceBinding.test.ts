import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { addListener, emit, type Subscription } from '../../../shell/events';
import { setLanguage } from '../../../shell/i18n';
import { openScreen, mockBackEnd, mockNavigation, clearToasts } from '../../../testing/mocks';
import { toasts } from '../../../widgets/overlay/overlays';
import { DeviceBinding } from './DeviceBinding';
import { followDeviceRenames } from './deviceFromParams';

const device = { businessId: 'b1', nickName: 'Lamp' };
const sharesPath = '/api/userDevice/getDeviceShareUsers';
const renamePath = '/api/userDevice/updateUserDeviceName';
const deletePath = '/api/userDevice/deleteUserDevice';

class Page extends Screen {
  closings: string[] = [];
  protected override onClose() {
    this.closings.push('closed');
  }
}

let page: Page;
let reloads: number;
let subscription: Subscription;
beforeEach(() => {
  setLanguage('en');
  clearToasts();
  reloads = 0;
  subscription = addListener('refSheBeiFenLei', () => void reloads++);
});
afterEach(() => {
  page.unmount();
  subscription.remove();
});

function openPage(answers: Parameters<typeof mockBackEnd>[0], share = false) {
  const backEnd = mockBackEnd(answers);
  const navigation = mockNavigation<Record<string, unknown>>();
  page = new Page(navigation);
  const binding = new DeviceBinding(page, followDeviceRenames(page, { ...device, share }));
  page.mount();
  return { ...backEnd, navigation, binding };
}
const waitForAnswers = () => new Promise(resolve => setTimeout(resolve));

test('loads the number of shares when the screen opens and when the share list closes', async () => {
  const { requests, binding } = openPage({ [sharesPath]: { result: [{}, {}] } });
  binding.loadShareCount();
  await waitForAnswers();
  expect(binding.state.fenXiangRenShu).toBe(2);
  emit('refSheBeiFenXiangToRen');
  expect(requests.map(({ text }) => text)).toEqual(['{businessId:"b1"}', '{businessId:"b1"}']);
});

test('never requests the shares of a device that another account owns', () => {
  const { requests, binding } = openPage({}, true);
  binding.loadShareCount();
  emit('refSheBeiFenXiangToRen');
  expect(requests).toEqual([]);
});

test.each([
  ['accepted', { successMsg: ['saved'] }, 'a"\\b', 'saved', 1],
  ['refused', { success: false, errorMsg: ['no'] }, 'Lamp', 'no', 1],
  ['not answered', undefined, 'Lamp', 'No answer has come. It is not known whether this was done.', 0],
])(
  'shows the right name and message when the back end has %s a new name',
  async (_, answer, expectedName, expectedToast, expectedReloads) => {
    const { binding, requests } = openPage({ [renamePath]: () => answer });
    Object.assign(binding.state, { isShowUpdateName: true, updateNickName: 'a"\\b' });
    await binding.xiuGaiNickName();
    expect(requests[0]?.text).toBe('{businessId:"b1",nickName:"a\\"\\\\b"}');
    expect([binding.state.isShowUpdateName, binding.nickName]).toEqual([false, expectedName]);
    // The dialog opens with the typed text again until the device is renamed on another screen.
    expect(binding.editedName).toBe('a"\\b');
    emit('renamed', { businessId: 'b1', nickName: 'Desk' });
    expect(binding.editedName).toBe('Desk');
    expect(toasts.middle?.text).toBe(expectedToast);
    expect(reloads).toBe(expectedReloads);
  },
);

test('keeps the newest name when the response to an earlier rename arrives last', async () => {
  const answers: ((answer: object) => void)[] = [];
  const { binding } = openPage({ [renamePath]: () => new Promise<object>(answer => answers.push(answer)) });
  for (const name of ['Lmap', 'Lamp 2']) {
    binding.state.updateNickName = name;
    void binding.xiuGaiNickName();
  }
  for (const answer of answers.toReversed()) {
    answer({});
    await waitForAnswers();
  }
  expect(binding.nickName).toBe('Lamp 2');
});

test('updates the screens below after a rename and a deletion, even if the screen closes before the responses', async () => {
  const answers = { [renamePath]: {}, [deletePath]: {} };
  const { binding } = openPage(answers);
  const screenBelow = openScreen(Page, {});
  const [renamedDevice, otherDevice] = [
    followDeviceRenames(screenBelow, device),
    followDeviceRenames(screenBelow, { ...device, businessId: 'b2' }),
  ];
  binding.state.updateNickName = 'Desk lamp';
  void binding.xiuGaiNickName();
  void binding.shanChuSheBei();
  page.unmount();
  expect(reloads).toBe(0);
  await waitForAnswers();
  expect([renamedDevice.nickName, otherDevice.nickName, reloads]).toEqual(['Desk lamp', 'Lamp', 2]);
});

test('deleting a device closes its screen exactly once, and a refusal leaves it open', async () => {
  const { binding, navigation, answers } = openPage({ [deletePath]: { success: false, errorMsg: ['请重新登录'] } });
  await binding.shanChuSheBei();
  expect(navigation.openedRoutes).toEqual([['SignedOut', undefined]]);
  expect(page.isOpen).toBe(true);
  answers[deletePath] = { successMsg: ['gone'] };
  const popToTop = vi.spyOn(navigation, 'popToTop');
  await binding.shanChuSheBei();
  page.unmount();
  expect(page.closings).toEqual(['closed']);
  expect(popToTop).toHaveBeenCalledOnce();
  expect(toasts.middle?.text).toBe('gone');
});

import { expect, test } from 'vitest';

import { mockNavigation } from '../../../testing/mocks';
import {
  mockCategories,
  homeCategory,
  userDevicePath,
  receivedCategory,
  errorAnswer,
  shedCategory,
  setUpManagementTests,
} from '../../../testing/management';
import { flushPromises } from '../../../testing/time';
import { toasts } from '../../../widgets/overlay/overlays';
import { ManageDevices } from './ManageDevices';

setUpManagementTests();

test('moves and deletes devices in the order of selection, and keeps the selection when a category is created', async () => {
  const { sentTexts, answers, events } = mockCategories({
    [userDevicePath('updateUserDeviceClassifyIdBatch')]: errorAnswer,
    [userDevicePath('deleteUserDeviceBatch')]: { successMsg: ['Gone'] },
    [userDevicePath('createUserDeviceClassify')]: {},
  });
  const screen = new ManageDevices(mockNavigation());
  const { selection } = screen;
  screen.mount();
  await flushPromises();
  for (const { businessId } of [homeCategory, shedCategory]) await selection.getSheBeiByClassiftId(businessId);
  selection.xuanZhongDevice('3', 'Fan');
  selection.xuanZhongDevice('20', 'Lamp');
  selection.xuanZhongDevice('1', 'Pump');
  selection.xuanZhongDevice('3', 'Fan');
  selection.xuanZhongDevice('3', 'Fan');
  await selection.getSheBeiByClassiftId('c1');

  const moveSelected = () => {
    screen.state.devicesToMove = selection.state.xuanZhongDeviceList;
    return screen.yiDongSheBei(shedCategory);
  };
  await moveSelected();
  expect(toasts.middle?.text).toBe('No');
  expect(selection.state.xuanZhongDeviceList.size).toBe(3);
  answers[userDevicePath('updateUserDeviceClassifyIdBatch')] = {};
  await moveSelected();
  await flushPromises();
  const moveRequest = '{deviceBusinessIds:["20","1","3"],userClassifyBusinessId:"c2"}';
  expect(sentTexts('updateUserDeviceClassifyIdBatch')).toEqual([moveRequest, moveRequest]);
  expect(selection.state.xuanZhongDeviceList.size).toBe(0);
  expect(selection.state.sheBeiFenLeiData).toEqual([homeCategory, shedCategory, receivedCategory]);

  selection.xuanZhongDevice('20', 'Lamp');
  screen.newCategory.state.xinJianSheBeiMingCheng = 'Den';
  void screen.newCategory.tianJiaXinFenLei();
  expect(screen.state.devicesToMove).toBeUndefined();
  await flushPromises();
  expect([...screen.state.devicesToMove!.keys()]).toEqual(['20']);

  screen.state.devicesToDelete = selection.state.xuanZhongDeviceList;
  await screen.shanChuSheBei();
  expect(sentTexts('deleteUserDeviceBatch')).toEqual(['{deviceBusinessIds:["20"]}']);
  expect(toasts.middle?.text).toBe('Gone');
  screen.unmount();
  expect(events).toEqual(['refGetSheBeiFenLei']);
});

import { expect, test } from 'vitest';

import { mockNavigation } from '../../../testing/mocks';
import {
  mockCategories,
  homeCategory,
  devicesByCategory,
  userDevicePath,
  setUpManagementTests,
} from '../../../testing/management';
import { advanceTime, flushPromises } from '../../../testing/time';
import { MoveDevices } from '../sorting/MoveDevices';
import { EditCategory } from './EditCategory';

setUpManagementTests();

test('renames a category, reloads its devices after moving some to it, and closes only once after deleting it', async () => {
  const { sentTexts, events, requests } = mockCategories({
    [userDevicePath('updateUserDeviceClassify')]: {},
    [userDevicePath('deleteUserDevice')]: {},
    [userDevicePath('deleteUserDeviceClassify')]: {},
    [userDevicePath('updateUserDeviceClassifyIdBatch')]: {},
  });
  const navigation = mockNavigation({ fenLeiData: homeCategory });
  const screen = new EditCategory(navigation);
  screen.mount();
  await flushPromises();
  screen.state.xiuGaiSheBeiFenLei = 'My "den"\\';
  await screen.xiuGaiFenLei();
  expect(sentTexts('updateUserDeviceClassify')).toEqual([String.raw`{businessId:"c1",name:"My \"den\"\\"}`]);
  expect(screen.state.fenLeiData.name).toBe('My "den"\\');

  // The screen must show the devices that `MoveDevices` has moved to this category.
  screen.openMoveScreen();
  const moveDevices = new MoveDevices(mockNavigation(navigation.openedRoutes[0]?.[1]));
  moveDevices.mount();
  await flushPromises();
  moveDevices.selection.xuanZhongDevice('1', 'Pump');
  devicesByCategory.c1!.push({ businessId: '1', nickName: 'Pump' });
  await moveDevices.yiDongSheBei();
  await flushPromises();
  devicesByCategory.c1!.pop();
  expect(sentTexts('updateUserDeviceClassifyIdBatch')).toEqual([
    '{deviceBusinessIds:["1"],userClassifyBusinessId:"c1"}',
  ]);
  expect(screen.state.devices).toHaveLength(3);

  screen.openDeleteDeviceDialog(screen.state.devices![1]!);
  await screen.shanChuSheBei();
  expect(sentTexts('deleteUserDevice')).toEqual(['{businessId:"3"}']);
  expect(requests.at(-1)?.path).toBe(userDevicePath('getDevicesByClassifyId'));

  void screen.shanChuFenLei();
  await advanceTime(999);
  expect(navigation.closeCount).toBe(0);
  await advanceTime(1);
  expect(navigation.closeCount).toBe(1);
  void screen.shanChuFenLei();
  await flushPromises();
  screen.unmount();
  await advanceTime(5000);
  expect(navigation.closeCount).toBe(1);
  expect(events).toEqual(['refFenLeiGuanLi', 'refSheBeiFenLeiShanChuFenLei']);
});

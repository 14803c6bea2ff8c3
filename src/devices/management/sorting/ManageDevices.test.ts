import { expect, test } from 'vitest';

import { mockNavigation } from '../../../testing/mocks';
import {
  mockCategories,
  home,
  advanceTime,
  apiPath,
  received,
  refusal,
  shed,
  setUpManagementTests,
} from '../../../testing/management';
import { toasts } from '../../../widgets/overlay/overlays';
import { ManageDevices } from './ManageDevices';

setUpManagementTests();

test('ticked devices are moved and deleted in the order of ticking, and stay ticked while a category is made', async () => {
  const { sentTexts, answers, events } = mockCategories({
    [apiPath('updateUserDeviceClassifyIdBatch')]: refusal,
    [apiPath('deleteUserDeviceBatch')]: { successMsg: ['Gone'] },
    [apiPath('createUserDeviceClassify')]: {},
  });
  const screen = new ManageDevices(mockNavigation());
  const { groups } = screen;
  screen.mount();
  await advanceTime();
  for (const { businessId } of [home, shed]) await groups.getSheBeiByClassiftId(businessId);
  groups.xuanZhongDevice('3', 'Fan');
  groups.xuanZhongDevice('20', 'Lamp');
  groups.xuanZhongDevice('1', 'Pump');
  groups.xuanZhongDevice('3', 'Fan');
  groups.xuanZhongDevice('3', 'Fan');
  await groups.getSheBeiByClassiftId('c1');

  const moveSelected = () => {
    screen.state.devicesToMove = groups.state.xuanZhongDeviceList;
    return screen.yiDongSheBei(shed);
  };
  await moveSelected();
  expect(toasts.middle?.text).toBe('No');
  expect(groups.state.xuanZhongDeviceList.size).toBe(3);
  answers[apiPath('updateUserDeviceClassifyIdBatch')] = {};
  await moveSelected();
  await advanceTime();
  const moveRequest = '{deviceBusinessIds:["20","1","3"],userClassifyBusinessId:"c2"}';
  expect(sentTexts('updateUserDeviceClassifyIdBatch')).toEqual([moveRequest, moveRequest]);
  expect(groups.state.xuanZhongDeviceList.size).toBe(0);
  expect(groups.state.sheBeiFenLeiData).toEqual([home, shed, received]);

  groups.xuanZhongDevice('20', 'Lamp');
  screen.newCategory.state.xinJianSheBeiMingCheng = 'Den';
  void screen.newCategory.tianJiaXinFenLei();
  expect(screen.state.devicesToMove).toBeUndefined();
  await advanceTime();
  expect([...screen.state.devicesToMove!.keys()]).toEqual(['20']);

  screen.state.devicesToDelete = groups.state.xuanZhongDeviceList;
  await screen.shanChuSheBei();
  expect(sentTexts('deleteUserDeviceBatch')).toEqual(['{deviceBusinessIds:["20"]}']);
  expect(toasts.middle?.text).toBe('Gone');
  screen.unmount();
  expect(events).toEqual(['refGetSheBeiFenLei']);
});

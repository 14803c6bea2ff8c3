import { expect, test } from 'vitest';

import { testPlace } from '../../../testing/desk';
import { desk, home, pass, path, received, refusal, shed, testManagement } from '../../../testing/management';
import { toasts } from '../../../widgets/overlay/overlays';
import { ManageDevices } from './ManageDevices';

testManagement();

test('ticked devices are moved and deleted in the order of ticking, and stay ticked while a category is made', async () => {
  const { sent, answers, told } = desk({
    [path('updateUserDeviceClassifyIdBatch')]: refusal,
    [path('deleteUserDeviceBatch')]: { successMsg: ['Gone'] },
    [path('createUserDeviceClassify')]: {},
  });
  const screen = new ManageDevices(testPlace());
  const { groups } = screen;
  screen.begin();
  await pass();
  for (const { businessId } of [home, shed]) await groups.getSheBeiByClassiftId(businessId);
  groups.xuanZhongDevice('3', 'Fan');
  groups.xuanZhongDevice('20', 'Lamp');
  groups.xuanZhongDevice('1', 'Pump');
  groups.xuanZhongDevice('3', 'Fan');
  groups.xuanZhongDevice('3', 'Fan');
  await groups.getSheBeiByClassiftId('c1');

  const moveTicked = () => {
    screen.state.moving = groups.state.xuanZhongDeviceList;
    return screen.yiDongSheBei(shed);
  };
  await moveTicked();
  expect(toasts.middle?.text).toBe('No');
  expect(groups.state.xuanZhongDeviceList.size).toBe(3);
  answers[path('updateUserDeviceClassifyIdBatch')] = {};
  await moveTicked();
  await pass();
  const moved = '{deviceBusinessIds:["20","1","3"],userClassifyBusinessId:"c2"}';
  expect(sent('updateUserDeviceClassifyIdBatch')).toEqual([moved, moved]);
  expect(groups.state.xuanZhongDeviceList.size).toBe(0);
  expect(groups.state.sheBeiFenLeiData).toEqual([home, shed, received]);

  groups.xuanZhongDevice('20', 'Lamp');
  screen.newCategory.state.xinJianSheBeiMingCheng = 'Den';
  void screen.newCategory.tianJiaXinFenLei();
  expect(screen.state.moving).toBeUndefined();
  await pass();
  expect([...screen.state.moving!.keys()]).toEqual(['20']);

  screen.state.deleting = groups.state.xuanZhongDeviceList;
  await screen.shanChuSheBei();
  expect(sent('deleteUserDeviceBatch')).toEqual(['{deviceBusinessIds:["20"]}']);
  expect(toasts.middle?.text).toBe('Gone');
  screen.end();
  expect(told).toEqual(['refGetSheBeiFenLei']);
});

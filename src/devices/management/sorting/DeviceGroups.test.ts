import { expect, test } from 'vitest';

import { testPlace } from '../../../testing/desk';
import {
  desk,
  home,
  inside,
  late,
  pass,
  path,
  received,
  refusal,
  shed,
  testManagement,
} from '../../../testing/management';
import { ManageDevices } from './ManageDevices';

testManagement();

test('the devices of a group are asked for once, and again after a refusal', async () => {
  const { groups } = new ManageDevices(testPlace());
  const { asked, answers } = desk();
  await groups.getSheBeiFenLei();
  for (const zhanKai of [true, false, true]) {
    await groups.getSheBeiByClassiftId('c1');
    expect(groups.state.sheBeiFenLeiData[0]).toMatchObject({ zhanKai, devices: inside.c1 });
  }
  expect(asked.filter(one => one.path === path('getDevicesByClassifyId'))).toHaveLength(1);

  // What was asked for before a reload may have moved since.
  late('getDevicesByClassifyId', 500);
  void groups.getSheBeiByClassiftId('c2');
  expect(groups.state.sheBeiFenLeiData[1]).toEqual({ ...shed, zhanKai: true });
  await groups.getSheBeiFenLei();
  await pass(500);
  expect(groups.state.sheBeiFenLeiData).toEqual([home, shed, received]);

  answers[path('getDevicesByClassifyId')] = refusal;
  await groups.getSheBeiByClassiftId('c2');
  answers[path('getDevicesByClassifyId')] = { result: inside.c2 };
  await groups.getSheBeiByClassiftId('c2');
  expect(groups.state.sheBeiFenLeiData[1]).toMatchObject({ zhanKai: true, devices: inside.c2 });
});

import { expect, test } from 'vitest';

import { mockNavigation } from '../../../testing/mocks';
import {
  mockCategories,
  home,
  devicesByCategory,
  delayAnswer,
  advanceTime,
  apiPath,
  received,
  refusal,
  shed,
  setUpManagementTests,
} from '../../../testing/management';
import { ManageDevices } from './ManageDevices';

setUpManagementTests();

test('the devices of a group are asked for once, and again after a refusal', async () => {
  const { groups } = new ManageDevices(mockNavigation());
  const { requests, answers } = mockCategories();
  await groups.getSheBeiFenLei();
  for (const zhanKai of [true, false, true]) {
    await groups.getSheBeiByClassiftId('c1');
    expect(groups.state.sheBeiFenLeiData[0]).toMatchObject({ zhanKai, devices: devicesByCategory.c1 });
  }
  expect(requests.filter(one => one.path === apiPath('getDevicesByClassifyId'))).toHaveLength(1);

  // What was asked for before a reload may have moved since.
  delayAnswer('getDevicesByClassifyId', 500);
  void groups.getSheBeiByClassiftId('c2');
  expect(groups.state.sheBeiFenLeiData[1]).toEqual({ ...shed, zhanKai: true });
  await groups.getSheBeiFenLei();
  await advanceTime(500);
  expect(groups.state.sheBeiFenLeiData).toEqual([home, shed, received]);

  answers[apiPath('getDevicesByClassifyId')] = refusal;
  await groups.getSheBeiByClassiftId('c2');
  answers[apiPath('getDevicesByClassifyId')] = { result: devicesByCategory.c2 };
  await groups.getSheBeiByClassiftId('c2');
  expect(groups.state.sheBeiFenLeiData[1]).toMatchObject({ zhanKai: true, devices: devicesByCategory.c2 });
});

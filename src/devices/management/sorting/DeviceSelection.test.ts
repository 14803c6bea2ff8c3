import { expect, test } from 'vitest';

import { mockNavigation } from '../../../testing/mocks';
import {
  mockCategories,
  homeCategory,
  devicesByCategory,
  delayNextAnswer,
  userDevicePath,
  receivedCategory,
  errorAnswer,
  shedCategory,
  setUpManagementTests,
} from '../../../testing/management';
import { advanceTime } from '../../../testing/time';
import { ManageDevices } from './ManageDevices';

setUpManagementTests();

test('loads the devices of a category once, and again if the back end has refused', async () => {
  const { selection } = new ManageDevices(mockNavigation());
  const { requests, answers } = mockCategories();
  await selection.getSheBeiFenLei();
  for (const zhanKai of [true, false, true]) {
    await selection.getSheBeiByClassiftId('c1');
    expect(selection.state.sheBeiFenLeiData[0]).toMatchObject({ zhanKai, devices: devicesByCategory.c1 });
  }
  expect(requests.filter(request => request.path === userDevicePath('getDevicesByClassifyId'))).toHaveLength(1);

  // Ignores devices that were requested before a reload, because they may have moved since.
  delayNextAnswer('getDevicesByClassifyId', 500);
  void selection.getSheBeiByClassiftId('c2');
  expect(selection.state.sheBeiFenLeiData[1]).toEqual({ ...shedCategory, zhanKai: true });
  await selection.getSheBeiFenLei();
  await advanceTime(500);
  expect(selection.state.sheBeiFenLeiData).toEqual([homeCategory, shedCategory, receivedCategory]);

  answers[userDevicePath('getDevicesByClassifyId')] = errorAnswer;
  await selection.getSheBeiByClassiftId('c2');
  answers[userDevicePath('getDevicesByClassifyId')] = { result: devicesByCategory.c2 };
  await selection.getSheBeiByClassiftId('c2');
  expect(selection.state.sheBeiFenLeiData[1]).toMatchObject({ zhanKai: true, devices: devicesByCategory.c2 });
});

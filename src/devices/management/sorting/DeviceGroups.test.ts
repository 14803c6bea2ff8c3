import { expect, test } from 'vitest';

import { testPlace } from '../../../testing/desk';
import { desk, home, inside, late, pass, path, received, shed, testManagement } from '../../../testing/management';
import { ManageDevices } from './ManageDevices';

testManagement();

test('the devices of a group are asked for once, and a late one is asked for anew', async () => {
  const { groups } = new ManageDevices(testPlace());
  const { asked, answers } = desk();
  await groups.getSheBeiFenLei();
  for (const zhanKai of [true, false, true]) {
    await groups.getSheBeiByClassiftId('c1');
    expect(groups.state.sheBeiFenLeiData[0]).toMatchObject({ zhanKai, devices: inside.c1 });
  }
  expect(asked.filter(one => one.path === path('getDevicesByClassifyId'))).toHaveLength(1);

  for (const [after, expected] of [
    [
      [received, shed, home],
      [received, { ...shed, zhanKai: true, devices: [expect.objectContaining({ nickName: 'Drain' })] }, home],
    ],
    [
      [received, home],
      [received, home],
    ],
  ]) {
    answers[path('getAllUserDeviceClassify')] = { result: [home, shed] };
    await groups.getSheBeiFenLei();
    late('getDevicesByClassifyId', 500);
    void groups.getSheBeiByClassiftId('c2');
    await pass(100);
    answers[path('getAllUserDeviceClassify')] = { result: after };
    answers[path('getDevicesByClassifyId')] = { result: [{ businessId: '1', nickName: 'Drain' }] };
    await groups.getSheBeiFenLei();
    await pass(500);
    expect(groups.state.sheBeiFenLeiData).toEqual(expected);
  }
});

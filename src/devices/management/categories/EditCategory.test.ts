import { expect, test } from 'vitest';

import { testPlace } from '../../../testing/desk';
import { desk, home, inside, pass, path, testManagement } from '../../../testing/management';
import { MoveDevices } from '../sorting/MoveDevices';
import { EditCategory } from './EditCategory';

testManagement();

test('a category is renamed as typed, filled from others, and deleted with one way back', async () => {
  const { sent, told, asked } = desk({
    [path('updateUserDeviceClassify')]: {},
    [path('deleteUserDevice')]: {},
    [path('deleteUserDeviceClassify')]: {},
    [path('updateUserDeviceClassifyIdBatch')]: {},
  });
  const place = testPlace({ fenLeiData: home });
  const screen = new EditCategory(place);
  screen.begin();
  await pass();
  screen.state.xiuGaiSheBeiFenLei = 'My "den"\\';
  await screen.xiuGaiFenLei();
  expect(sent('updateUserDeviceClassify')).toEqual([String.raw`{businessId:"c1",name:"My \"den\"\\"}`]);
  expect(screen.state.fenLeiData.name).toBe('My "den"\\');

  // What was moved here must show when the user comes back.
  screen.moveDevices();
  const above = new MoveDevices(testPlace(place.opened[0]?.[1]));
  above.begin();
  await pass();
  above.groups.xuanZhongDevice('1', 'Pump');
  inside.c1!.push({ businessId: '1', nickName: 'Pump' });
  await above.yiDongSheBei();
  await pass();
  inside.c1!.pop();
  expect(sent('updateUserDeviceClassifyIdBatch')).toEqual(['{deviceBusinessIds:["1"],userClassifyBusinessId:"c1"}']);
  expect(screen.state.devices).toHaveLength(3);

  screen.askToDelete(screen.state.devices![1]!);
  await screen.shanChuSheBei();
  expect(sent('deleteUserDevice')).toEqual(['{businessId:"3"}']);
  expect(asked.at(-1)?.path).toBe(path('getDevicesByClassifyId'));

  void screen.shanChuFenLei();
  await pass(999);
  expect(place.closed).toBe(0);
  await pass(1);
  expect(place.closed).toBe(1);
  void screen.shanChuFenLei();
  await pass();
  screen.end();
  await pass(5000);
  expect(place.closed).toBe(1);
  expect(told).toEqual(['refFenLeiGuanLi', 'refSheBeiFenLeiShanChuFenLei']);
});

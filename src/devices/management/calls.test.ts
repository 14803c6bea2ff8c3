import { expect, test } from 'vitest';

import type { Screen } from '../../navigation/Screen';
import { testPlace } from '../../testing/desk';
import { desk, home, pass, path, testManagement } from '../../testing/management';
import { AddCategory } from './categories/AddCategory';
import { CategoryList } from './categories/CategoryList';
import { EditCategory } from './categories/EditCategory';
import { ShareList } from './sharing/ShareList';
import { ManageDevices } from './sorting/ManageDevices';

testManagement();

test('what the back end does after its page was left still reaches the pages below', async () => {
  const { told, answers } = desk();
  const names = [
    'createUserDeviceClassify',
    'updateUserDeviceClassify',
    'deleteUserDeviceClassify',
    'batchUpdateSort',
    'deleteUserDeviceBatch',
    'deleteDeviceShare',
  ];
  for (const name of names) answers[path(name)] = {};
  /** Begins the work, leaves, and gives the events that come with the late answer. */
  const afterLeaving = async <S extends Screen>(screen: S, act: (screen: S) => unknown) => {
    screen.begin();
    await pass();
    void act(screen);
    screen.end();
    told.length = 0;
    await pass();
    return told.splice(0);
  };
  const category = () => new EditCategory(testPlace({ fenLeiData: home }));
  const adding = new AddCategory(testPlace<Record<string, unknown>>());
  adding.state.xinJianSheBeiMingCheng = 'Den';
  expect([
    await afterLeaving(adding, screen => screen.tianJiaXinFenLei()),
    await afterLeaving(category(), screen => screen.xiuGaiFenLei()),
    await afterLeaving(category(), screen => screen.shanChuFenLei()),
    await afterLeaving(new CategoryList(testPlace()), screen => screen.batchUpdateSort([])),
    await afterLeaving(new ManageDevices(testPlace<Record<string, unknown>>()), screen => {
      screen.state.deleting = new Map([['1', 'Pump']]);
      return screen.shanChuSheBei();
    }),
    await afterLeaving(new ShareList(testPlace({ businessId: 'd1' })), screen => screen.quXiaoFenXiang('u1')),
  ]).toEqual([
    ['refFenLeiGuanLi', 'refSheBeiFenLei'],
    ['refFenLeiGuanLi', 'refSheBeiFenLeiShanChuFenLei'],
    ['refFenLeiGuanLi', 'refSheBeiFenLeiShanChuFenLei'],
    ['refGetSheBeiFenLei'],
    ['refGetSheBeiFenLei'],
    ['refSheBeiFenXiangToRen'],
  ]);
});

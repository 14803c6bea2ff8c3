import { expect, test } from 'vitest';

import type { Screen } from '../../navigation/Screen';
import { mockNavigation } from '../../testing/mocks';
import { mockCategories, homeCategory, userDevicePath, setUpManagementTests } from '../../testing/management';
import { flushPromises } from '../../testing/time';
import { AddCategory } from './categories/AddCategory';
import { CategoryList } from './categories/CategoryList';
import { EditCategory } from './categories/EditCategory';
import { ShareList } from './sharing/ShareList';
import { ManageDevices } from './sorting/ManageDevices';

setUpManagementTests();

test('reloads the screens below if a request succeeds after its screen has closed', async () => {
  const { events, answers } = mockCategories();
  const names = [
    'createUserDeviceClassify',
    'updateUserDeviceClassify',
    'deleteUserDeviceClassify',
    'batchUpdateSort',
    'deleteUserDeviceBatch',
    'deleteDeviceShare',
  ];
  for (const name of names) answers[userDevicePath(name)] = {};
  /** Sends a request, closes the screen, and returns the events that are emitted when the response arrives. */
  const eventsAfterClosing = async <S extends Screen>(screen: S, act: (screen: S) => unknown) => {
    screen.mount();
    await flushPromises();
    void act(screen);
    screen.unmount();
    events.length = 0;
    await flushPromises();
    return events.splice(0);
  };
  const createEditCategory = () => new EditCategory(mockNavigation({ fenLeiData: homeCategory }));
  const addCategory = new AddCategory(mockNavigation<Record<string, unknown>>());
  addCategory.state.xinJianSheBeiMingCheng = 'Den';
  expect([
    await eventsAfterClosing(addCategory, screen => screen.tianJiaXinFenLei()),
    await eventsAfterClosing(createEditCategory(), screen => screen.xiuGaiFenLei()),
    await eventsAfterClosing(createEditCategory(), screen => screen.shanChuFenLei()),
    await eventsAfterClosing(new CategoryList(mockNavigation()), screen => screen.batchUpdateSort([])),
    await eventsAfterClosing(new ManageDevices(mockNavigation<Record<string, unknown>>()), screen => {
      screen.state.devicesToDelete = new Map([['1', 'Pump']]);
      return screen.shanChuSheBei();
    }),
    await eventsAfterClosing(new ShareList(mockNavigation({ businessId: 'd1' })), screen =>
      screen.quXiaoFenXiang('u1'),
    ),
  ]).toEqual([
    ['refFenLeiGuanLi', 'refSheBeiFenLei'],
    ['refFenLeiGuanLi', 'refSheBeiFenLeiShanChuFenLei'],
    ['refFenLeiGuanLi', 'refSheBeiFenLeiShanChuFenLei'],
    ['refGetSheBeiFenLei'],
    ['refGetSheBeiFenLei'],
    ['refSheBeiFenXiangToRen'],
  ]);
});

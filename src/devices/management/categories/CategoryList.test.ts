import { expect, test } from 'vitest';

import { t } from '../../../shell/i18n';
import { mockNavigation } from '../../../testing/mocks';
import {
  mockCategories,
  homeCategory,
  userDevicePath,
  receivedCategory,
  errorAnswer,
  shedCategory,
  setUpManagementTests,
} from '../../../testing/management';
import { flushPromises } from '../../../testing/time';
import { toasts } from '../../../widgets/overlay/overlays';
import { CategoryList } from './CategoryList';

setUpManagementTests();

test('saves the order after dragging, even if the categories were reloaded meanwhile', async () => {
  const { sentTexts, events } = mockCategories({ [userDevicePath('batchUpdateSort')]: { successMsg: ['Saved'] } });
  const navigation = mockNavigation<{ navigateCaoZuoPress: () => void }>();
  const screen = new CategoryList(navigation);
  const { state } = screen;
  screen.mount();
  await flushPromises();
  navigation.params.navigateCaoZuoPress?.();
  screen.saveOrder();
  expect([state.isCaoZuo, toasts.middle?.text]).toEqual([true, t('排序未发生变化')]);

  screen.moveRow('c1', -1);
  expect(state.isShuJuBianGeng).toBe(false);
  screen.moveRow('c1', 1);
  screen.applyOrder(state.sheBeiFenLeiData.toReversed());
  await screen.getSheBeiFenLei();
  expect(state.sheBeiFenLeiData).toEqual([receivedCategory, homeCategory, shedCategory]);
  screen.saveOrder();
  await flushPromises();
  expect(sentTexts('batchUpdateSort')).toEqual([
    '[{"businessId":"c3","sort":0},{"businessId":"c1","sort":1},{"businessId":"c2","sort":2}]',
  ]);
  expect(state).toMatchObject({ isCaoZuo: false, isShuJuBianGeng: false });

  screen.openEditScreen(receivedCategory);
  screen.openEditScreen(homeCategory);
  expect(navigation.openedRoutes).toEqual([['FenLeiGuanLiEditAndDeleteScreen', { fenLeiData: homeCategory }]]);
  screen.unmount();
  expect(events).toEqual(['refGetSheBeiFenLei']);
});

test('keeps the new order when the user leaves sort mode or the back end refuses, but not after "Cancel"', async () => {
  const { sentTexts } = mockCategories({ [userDevicePath('batchUpdateSort')]: errorAnswer });
  const screen = new CategoryList(mockNavigation());
  screen.mount();
  await flushPromises();
  const saveCountAndFirstName = () => [sentTexts('batchUpdateSort').length, screen.state.sheBeiFenLeiData[0]?.name];
  screen.navigateCaoZuoPress();
  screen.applyOrder([shedCategory, homeCategory, receivedCategory]);
  screen.navigateCaoZuoPress();
  screen.navigateCaoZuoPress();
  screen.saveOrder();
  await flushPromises();
  expect([...saveCountAndFirstName(), toasts.middle?.text]).toEqual([1, 'Shed', 'No']);
  screen.navigateCaoZuoPress();
  screen.saveOrder();
  await flushPromises();
  expect(saveCountAndFirstName()).toEqual([2, 'Shed']);
  screen.navigateCaoZuoPress();
  screen.cancelReordering();
  await flushPromises();
  screen.navigateCaoZuoPress();
  screen.saveOrder();
  expect(saveCountAndFirstName()).toEqual([2, 'Home']);
});

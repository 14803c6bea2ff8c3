import { expect, test } from 'vitest';

import { t } from '../../../shell/i18n';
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
import { CategoryList } from './CategoryList';

setUpManagementTests();

test('the order that was dragged is saved, also when the rows were loaded anew meanwhile', async () => {
  const { sentTexts, events } = mockCategories({ [apiPath('batchUpdateSort')]: { successMsg: ['Saved'] } });
  const navigation = mockNavigation<{ navigateCaoZuoPress: () => void }>();
  const screen = new CategoryList(navigation);
  const { state } = screen;
  screen.mount();
  await advanceTime();
  navigation.params.navigateCaoZuoPress?.();
  screen.save();
  expect([state.isCaoZuo, toasts.middle?.text]).toEqual([true, t('排序未发生变化')]);

  screen.moveRow('c1', -1);
  expect(state.isShuJuBianGeng).toBe(false);
  screen.moveRow('c1', 1);
  screen.setOrder(state.sheBeiFenLeiData.toReversed());
  await screen.getSheBeiFenLei();
  expect(state.sheBeiFenLeiData).toEqual([received, home, shed]);
  screen.save();
  await advanceTime();
  expect(sentTexts('batchUpdateSort')).toEqual([
    '[{"businessId":"c3","sort":0},{"businessId":"c1","sort":1},{"businessId":"c2","sort":2}]',
  ]);
  expect(state).toMatchObject({ isCaoZuo: false, isShuJuBianGeng: false });

  screen.edit(received);
  screen.edit(home);
  expect(navigation.openedRoutes).toEqual([['FenLeiGuanLiEditAndDeleteScreen', { fenLeiData: home }]]);
  screen.unmount();
  expect(events).toEqual(['refGetSheBeiFenLei']);
});

test('a dragged order outlives the header button and a refusal, but not "cancel"', async () => {
  const { sentTexts } = mockCategories({ [apiPath('batchUpdateSort')]: refusal });
  const screen = new CategoryList(mockNavigation());
  screen.mount();
  await advanceTime();
  const saveCountAndFirstName = () => [sentTexts('batchUpdateSort').length, screen.state.sheBeiFenLeiData[0]?.name];
  screen.navigateCaoZuoPress();
  screen.setOrder([shed, home, received]);
  screen.navigateCaoZuoPress();
  screen.navigateCaoZuoPress();
  screen.save();
  await advanceTime();
  expect([...saveCountAndFirstName(), toasts.middle?.text]).toEqual([1, 'Shed', 'No']);
  screen.navigateCaoZuoPress();
  screen.save();
  await advanceTime();
  expect(saveCountAndFirstName()).toEqual([2, 'Shed']);
  screen.navigateCaoZuoPress();
  screen.cancel();
  await advanceTime();
  screen.navigateCaoZuoPress();
  screen.save();
  expect(saveCountAndFirstName()).toEqual([2, 'Home']);
});

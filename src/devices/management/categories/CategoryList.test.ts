import { expect, test } from 'vitest';

import { t } from '../../../shell/i18n';
import { testPlace } from '../../../testing/desk';
import { desk, home, pass, path, received, refusal, shed, testManagement } from '../../../testing/management';
import { toasts } from '../../../widgets/overlay/overlays';
import { CategoryList } from './CategoryList';

testManagement();

test('the order that was dragged is saved, also when the rows were loaded anew meanwhile', async () => {
  const { sent, told } = desk({ [path('batchUpdateSort')]: { successMsg: ['Saved'] } });
  const place = testPlace<{ navigateCaoZuoPress: () => void }>();
  const screen = new CategoryList(place);
  const { state } = screen;
  screen.begin();
  await pass();
  place.params.navigateCaoZuoPress?.();
  screen.save();
  expect([state.isCaoZuo, toasts.middle?.text]).toEqual([true, t('排序未发生变化')]);

  screen.step('c1', -1);
  expect(state.isShuJuBianGeng).toBe(false);
  screen.step('c1', 1);
  screen.moved(state.sheBeiFenLeiData.toReversed());
  await screen.getSheBeiFenLei();
  expect(state.sheBeiFenLeiData).toEqual([received, home, shed]);
  screen.save();
  await pass();
  expect(sent('batchUpdateSort')).toEqual([
    '[{"businessId":"c3","sort":0},{"businessId":"c1","sort":1},{"businessId":"c2","sort":2}]',
  ]);
  expect(state).toMatchObject({ isCaoZuo: false, isShuJuBianGeng: false });

  screen.edit(received);
  screen.edit(home);
  expect(place.opened).toEqual([['FenLeiGuanLiEditAndDeleteScreen', { fenLeiData: home }]]);
  screen.end();
  expect(told).toEqual(['refGetSheBeiFenLei']);
});

test('a dragged order outlives the header button and a refusal, but not "cancel"', async () => {
  const { sent } = desk({ [path('batchUpdateSort')]: refusal });
  const screen = new CategoryList(testPlace());
  screen.begin();
  await pass();
  const orders = () => [sent('batchUpdateSort').length, screen.state.sheBeiFenLeiData[0]?.name];
  screen.navigateCaoZuoPress();
  screen.moved([shed, home, received]);
  screen.navigateCaoZuoPress();
  screen.navigateCaoZuoPress();
  screen.save();
  await pass();
  expect([...orders(), toasts.middle?.text]).toEqual([1, 'Shed', 'No']);
  screen.navigateCaoZuoPress();
  screen.save();
  await pass();
  expect(orders()).toEqual([2, 'Shed']);
  screen.navigateCaoZuoPress();
  screen.cancel();
  await pass();
  screen.navigateCaoZuoPress();
  screen.save();
  expect(orders()).toEqual([2, 'Home']);
});

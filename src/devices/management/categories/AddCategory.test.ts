import { expect, test } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { t } from '../../../shell/i18n';
import { mockNavigation } from '../../../testing/mocks';
import { mockCategories, userDevicePath, signInExpired, setUpManagementTests } from '../../../testing/management';
import { advanceTime, flushPromises } from '../../../testing/time';
import { toasts } from '../../../widgets/overlay/overlays';
import { AddCategory } from './AddCategory';

setUpManagementTests();

test('creates a category with any name except an empty one', async () => {
  const { sentTexts, events, answers } = mockCategories();
  const navigation = mockNavigation<Record<string, unknown>>();
  const screen = new AddCategory(navigation);
  screen.mount();
  await screen.tianJiaXinFenLei();
  expect([toasts.middle?.text, sentTexts('createUserDeviceClassify').length]).toEqual([t('SC1000119'), 0]);

  screen.state.xinJianSheBeiMingCheng = ' "a"\n';
  await screen.tianJiaXinFenLei();
  expect(alerts[0]?.message).toBe('ERR00019 Network error');
  answers[userDevicePath('createUserDeviceClassify')] = signInExpired;
  await screen.tianJiaXinFenLei();
  expect(navigation.openedRoutes).toEqual([['SignedOut', undefined]]);
  answers[userDevicePath('createUserDeviceClassify')] = {};
  void screen.tianJiaXinFenLei();
  await flushPromises();
  expect(sentTexts('createUserDeviceClassify').at(-1)).toBe(String.raw`{name:" \"a\"\n"}`);
  screen.unmount();
  await advanceTime(5000);
  expect([navigation.closeCount, events]).toEqual([0, ['refFenLeiGuanLi', 'refSheBeiFenLei']]);
});

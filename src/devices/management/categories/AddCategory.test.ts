import { expect, test } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { t } from '../../../shell/i18n';
import { testPlace } from '../../../testing/desk';
import { desk, pass, path, signInAgain, testManagement } from '../../../testing/management';
import { toasts } from '../../../widgets/overlay/overlays';
import { AddCategory } from './AddCategory';

testManagement();

test('a new category takes any name but none', async () => {
  const { sent, told, answers } = desk();
  const place = testPlace<Record<string, unknown>>();
  const screen = new AddCategory(place);
  screen.begin();
  await screen.tianJiaXinFenLei();
  expect([toasts.middle?.text, sent('createUserDeviceClassify').length]).toEqual([t('SC1000119'), 0]);

  screen.state.xinJianSheBeiMingCheng = ' "a"\n';
  await screen.tianJiaXinFenLei();
  expect(alerts[0]?.message).toMatch(/^ERR00019TypeError/);
  answers[path('createUserDeviceClassify')] = signInAgain;
  await screen.tianJiaXinFenLei();
  expect(place.opened).toEqual([['SignedOut', undefined]]);
  answers[path('createUserDeviceClassify')] = {};
  void screen.tianJiaXinFenLei();
  await pass();
  expect(sent('createUserDeviceClassify').at(-1)).toBe(String.raw`{name:" \"a\"\n"}`);
  screen.end();
  await pass(5000);
  expect([place.closed, told]).toEqual([0, ['refFenLeiGuanLi', 'refSheBeiFenLei']]);
});

import { expect, test } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { t } from '../../../shell/i18n';
import { testPlace } from '../../../testing/desk';
import { desk, late, pass, path, signInAgain, testManagement } from '../../../testing/management';
import { toasts } from '../../../widgets/overlay/overlays';
import { AddShare } from './AddShare';

testManagement();

test('a device is shared with a number or an address', async () => {
  const { sent, told, answers } = desk();
  const place = testPlace({ nickName: 'Lamp', sheBeiBusinessId: 'd1' });
  const screen = new AddShare(place);
  const { state } = screen;
  screen.begin();
  expect([state.textQuHaoInputName, screen.isNumber]).toEqual(['China', true]);
  await screen.xinZengFenXiangRen();
  expect([toasts.middle?.text, sent('createDeviceShare').length]).toEqual([t('SC100034'), 0]);

  state.phonePad = ' 138 0013 8001';
  await screen.xinZengFenXiangRen();
  expect(alerts[0]?.message).toMatch(/^TypeError/);
  answers[path('createDeviceShare')] = signInAgain;
  await screen.xinZengFenXiangRen();
  expect([toasts.middle?.text, place.opened, place.closed]).toEqual(['Please login again', [], 0]);

  answers[path('createDeviceShare')] = {};
  void screen.xinZengFenXiangRen();
  state.phonePad = '138 0013 8002';
  await pass();
  expect([told.splice(0), place.closed]).toEqual([['getSheBeiFenXiangToRen'], 0]);
  Object.assign(state, { textQuHaoInputValue: '+1', phonePad: 'a"b@c.de' });
  late('createDeviceShare', 100);
  void screen.xinZengFenXiangRen();
  screen.end();
  await pass(100);
  expect(sent('createDeviceShare')).toEqual([
    ...Array.from({ length: 3 }, () => '{businessId:"d1",shareUserPhone:"+86-13800138001"}'),
    String.raw`{businessId:"d1",shareUserPhone:"+1-a\"b@c.de"}`,
  ]);
  expect(told).toEqual(['getSheBeiFenXiangToRen', 'refSheBeiFenXiangToRen']);
});

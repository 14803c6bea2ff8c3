import { expect, test } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { t } from '../../../shell/i18n';
import { mockNavigation } from '../../../testing/mocks';
import {
  mockCategories,
  delayNextAnswer,
  userDevicePath,
  signInExpired,
  setUpManagementTests,
} from '../../../testing/management';
import { advanceTime, flushPromises } from '../../../testing/time';
import { toasts } from '../../../widgets/overlay/overlays';
import { AddShare } from './AddShare';

setUpManagementTests();

test('shares a device with a phone number or an email address', async () => {
  const { sentTexts, events, answers } = mockCategories();
  const navigation = mockNavigation({ nickName: 'Lamp', sheBeiBusinessId: 'd1' });
  const screen = new AddShare(navigation);
  const { state } = screen;
  screen.mount();
  expect([state.textQuHaoInputName, screen.isPhoneNumber]).toEqual(['China', true]);
  await screen.xinZengFenXiangRen();
  expect([toasts.middle?.text, sentTexts('createDeviceShare').length]).toEqual([t('SC100034'), 0]);

  state.phonePad = ' 138 0013 8001';
  await screen.xinZengFenXiangRen();
  expect(alerts[0]?.message).toBe(t('未收到答复'));
  answers[userDevicePath('createDeviceShare')] = signInExpired;
  await screen.xinZengFenXiangRen();
  expect([toasts.middle?.text, navigation.openedRoutes, navigation.closeCount]).toEqual(['Please login again', [], 0]);

  answers[userDevicePath('createDeviceShare')] = {};
  void screen.xinZengFenXiangRen();
  state.phonePad = '138 0013 8002';
  await flushPromises();
  expect([events.splice(0), navigation.closeCount]).toEqual([['getSheBeiFenXiangToRen'], 0]);
  Object.assign(state, { textQuHaoInputValue: '+1', phonePad: 'a"b@c.de' });
  delayNextAnswer('createDeviceShare', 100);
  void screen.xinZengFenXiangRen();
  screen.unmount();
  await advanceTime(100);
  expect(sentTexts('createDeviceShare')).toEqual([
    ...Array.from({ length: 3 }, () => '{businessId:"d1",shareUserPhone:"+86-13800138001"}'),
    String.raw`{businessId:"d1",shareUserPhone:"+1-a\"b@c.de"}`,
  ]);
  expect(events).toEqual(['getSheBeiFenXiangToRen', 'refSheBeiFenXiangToRen']);
});

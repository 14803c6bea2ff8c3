import { expect, test } from 'vitest';

import { globals } from '../shell/globals';
import { I18n, speak, t } from '../shell/i18n';
import { texts } from '../shell/strings';
import { isOpenable, routeTitle } from './routes';

test('titles follow the language of the moment, one the account', () => {
  speak('en');
  expect(routeTitle('WoDeSheBeiIndexScreen')).toBe('Devices');
  expect(routeTitle('SheBeiCaoZuoIndexDianYuanCaoZuoMPPTScreen')).toBe('Solar Cell MPPT');
  expect(routeTitle('FenDuanWenKongYeWeDingZhiScreen')).toBe('液位预约');
  expect(routeTitle('GengHuanZhangHaoScreen')).toBe('Change email');
  globals.curUserPhone = '+86-13800138000';
  expect(routeTitle('GengHuanZhangHaoScreen')).toBe('Change phone number');
  globals.curUserPhone = '';
  expect(globals.curHouDuanYuYan).toBe('en_US');
  speak('zh');
  expect(routeTitle('WoDeSheBeiIndexScreen')).toBe('我的设备');
});

test('a device record can name any route, and only those that a stack holds open', () => {
  expect(isOpenable('SheBeiCaoZuoIndexQunKongScreen')).toBe(true);
  for (const name of ['SheBeiCaoZuoQunKongScreen', 'LoaddingIndex', 'BlueYinXiangLiScreen', 'toString', ''])
    expect(isOpenable(name), name).toBe(false);
});

test('texts keep their blanks; a key without a text gives itself', () => {
  expect(t('SA00001', { locale: 'en' })).toBe('Update prompt ');
  expect(t('SC1000144', { locale: 'en' })).toBe('');
  expect(I18n.t('toString' as keyof typeof texts)).toBe('toString');
});

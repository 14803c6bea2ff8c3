import { expect, test } from 'vitest';

import { globals } from '../shell/globals';
import { setLanguage } from '../shell/i18n';
import { isOpenable, routeTitle } from './routes';

test('titles follow the language of the moment, one the account', () => {
  setLanguage('en');
  expect(routeTitle('WoDeSheBeiIndexScreen')).toBe('Devices');
  expect(routeTitle('SheBeiCaoZuoIndexDianYuanCaoZuoMPPTScreen')).toBe('Solar Cell MPPT');
  expect(routeTitle('FenDuanWenKongYeWeDingZhiScreen')).toBe('液位预约');
  expect(routeTitle('GengHuanZhangHaoScreen')).toBe('Change email');
  globals.curUserPhone = '+86-13800138000';
  expect(routeTitle('GengHuanZhangHaoScreen')).toBe('Change phone number');
  globals.curUserPhone = '';
  expect(globals.curHouDuanYuYan).toBe('en_US');
  setLanguage('zh');
  expect(routeTitle('WoDeSheBeiIndexScreen')).toBe('我的设备');
});

test('a device record can name any route, and only those that a stack holds open', () => {
  expect(isOpenable('SheBeiCaoZuoIndexQunKongScreen')).toBe(true);
  for (const name of ['SheBeiCaoZuoQunKongScreen', 'LoaddingIndex', 'BlueYinXiangLiScreen', 'toString', ''])
    expect(isOpenable(name), name).toBe(false);
});

import { expect, test } from 'vitest';

import { globals } from '../shell/globals';
import { setLanguage } from '../shell/i18n';
import { isOpenableRoute, routeTitle } from './routes';

test('returns titles in the current language, and one that depends on the account', () => {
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

test('opens only routes that exist in the stack above the tab bar', () => {
  expect(isOpenableRoute('SheBeiCaoZuoIndexQunKongScreen')).toBe(true);
  for (const name of ['SheBeiCaoZuoQunKongScreen', 'LoaddingIndex', 'BlueYinXiangLiScreen', 'toString', ''])
    expect(isOpenableRoute(name), name).toBe(false);
});

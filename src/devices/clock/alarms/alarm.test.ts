import { expect, test } from 'vitest';

import { setLanguage } from '../../../shell/i18n';
import { getChongFuStr } from './alarm';

test.each([
  [0, ''],
  [127, 'Everyday'],
  [62, 'Every workday'],
  [65, 'SAT SUN'],
  [64, 'SAT '],
  [129, 'SUN'],
  [63, 'MON TUE WED THU FRI SUN'],
])('formats the days %i as "%s"', (mask, text) => {
  setLanguage('en');
  expect(getChongFuStr(mask)).toBe(text);
});

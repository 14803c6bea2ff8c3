import { expect, test } from 'vitest';

import { I18n, joinTexts, setLanguage, t, type TextKey } from './i18n';

test.each<[parts: (string | number)[], english: string]>([
  [['Last', 'V1.3.5'], 'Last V1.3.5'],
  [['Open', 10, 'second', ',', 'Close', 2, 'second'], 'Open 10 second, Close 2 second'],
  [['Written ', 45, '% · done'], 'Written 45% · done'],
  [['Confirm to delete', '客厅灯', '?'], 'Confirm to delete 客厅灯?'],
  [['error code:', 7], 'error code: 7'],
  [['Enable ', ':'], 'Enable:'],
  [['Open', 'the notification?', '?'], 'Open the notification?'],
  [[4, 'th sensor of', 'Ann', "'s pad"], "4th sensor of Ann's pad"],
  [['Alarm', ' ,', 'Every', ' SUN ', ' MON '], 'Alarm, Every SUN MON '],
  [['Continue to press,', 3, 's entering'], 'Continue to press, 3s entering'],
  [['Sequence Action', '(', 3, '/', 20, ')'], 'Sequence Action (3/20)'],
  [['shared with', '[', '张三', ']', '', 'now'], 'shared with [张三] now'],
  [['Temp', '-4.5', '℃'], 'Temp -4.5℃'],
  [['Set Temp', '：', '25', 'Hz'], 'Set Temp：25Hz'],
  [['Voltage：', 12, 'V'], 'Voltage：12V'],
  [['Focusing on', '"Reading"', '中,是否'], 'Focusing on "Reading" 中,是否'],
  [['7', ':', '05', '周日', '周一'], '7:05 周日周一'],
])('joins %j with the right spaces in English, and unchanged in Chinese', (parts, english) => {
  setLanguage('en');
  expect(joinTexts(...parts)).toBe(english);
  setLanguage('zh');
  expect(joinTexts(...parts)).toBe(parts.join(''));
});

test('returns texts with their spaces, and unknown keys unchanged', () => {
  expect(t('SA00001', { locale: 'en' })).toBe('Update prompt ');
  expect(t('SC1000144', { locale: 'en' })).toBe('');
  expect(I18n.t('toString' as TextKey)).toBe('toString');
});

import { expect, test } from 'vitest';

import { setLanguage } from '../shell/i18n';
import { splitAccount, strictEmailPattern, isAccountValid, subAccountLoginName } from './account';
import { countryNameForDialCode, countryTable, localizedCountryName, searchCountries } from './forms/countries';

test('splits a stored account at its first hyphen only', () => {
  expect(splitAccount('+1-anne-marie@mail.example')).toEqual({ dialCode: '+1', account: 'anne-marie@mail.example' });
  expect(splitAccount('13800138000')).toEqual({ dialCode: '', account: '13800138000' });
});

test('shows the dial code beside the name of a sub-account, unless it is the one of China', () => {
  const storedAccounts = ['+86-anna', '+1-anna', '+44-anna-1', 'x-anna', 'anna'];
  expect(storedAccounts.map(subAccountLoginName)).toEqual(['anna', 'anna (+1)', 'anna (+44)', 'anna', '']);
});

test.each([
  // dial code, typed text, valid for registration, valid for password recovery
  ['+86', ' 138 0013\u00a08000 ', true, true],
  ['+86', '0912345678', true, true],
  ['+86', '138001380001', false, false],
  ['+86', '23800138000', false, false],
  ['+86', 'a@b.com', false, false],
  ['+86', '', false, false],
  ['+1', '13800138000', false, false],
  ['+1', 'a@b', true, false],
  ['+1', '.a..b+c@b-c.example', true, false],
  ['+1', 'a+b@b-c.example', true, true],
  ['+1', 'a@-b.example', false, true],
  ['+1', 'a@b.c', true, false],
  ['+1', 'a@b.c1', true, false],
  ['+1', '"a b"@b.com', false, true],
  ['+1', 'a@[10.0.0.1]', false, true],
  ['+1', 'a@b@c.com', false, false],
  ['+1', ' a b@c.com', true, true],
])(
  'accepts %s %s for registration: %s, for password recovery: %s',
  (dialCode, text, isValidForRegistration, isValidForRecovery) => {
    expect(isAccountValid(dialCode, text)).toBe(isValidForRegistration);
    expect(isAccountValid(dialCode, text, strictEmailPattern)).toBe(isValidForRecovery);
  },
);

test('lists China first, searches names in both languages, and names a shared dial code after its last country', () => {
  setLanguage('en');
  const [first, ...others] = countryTable.map(({ en }) => en.toLowerCase());
  expect([first, others]).toEqual(['china', others.toSorted()]);

  const findNames = (text: string) => searchCountries(text).map(localizedCountryName);
  expect(findNames('中国')).toEqual(['China', 'Hong Kong', 'Macao', 'Taiwan']);
  expect(findNames('44')).toEqual(['Angola', 'Bermuda', 'Guernsey', 'Isle of Man', 'Jersey', 'United Kingdom']);
  expect(findNames('+44')).toEqual(['Guernsey', 'Isle of Man', 'Jersey', 'United Kingdom']);
  expect([findNames('china '), findNames('  ').length]).toEqual([['China'], countryTable.length]);

  expect(['+1', '+7', '+44', '+999'].map(countryNameForDialCode)).toEqual([
    'USA',
    'Russia',
    'United Kingdom',
    undefined,
  ]);
  setLanguage('zh');
  expect(countryNameForDialCode('+44')).toBe('英国');
});

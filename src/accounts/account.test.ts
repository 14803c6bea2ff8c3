import { expect, test } from 'vitest';

import { setLanguage } from '../shell/i18n';
import { splitAccount, strictEmailPattern, isAccountValid, subAccountLogin } from './account';
import { countryName, countryTable, localizedName, searchCountries } from './forms/countries';

test('only the first hyphen parts the dial code from the account', () => {
  expect(splitAccount('+1-anne-marie@mail.example')).toEqual({ dialCode: '+1', account: 'anne-marie@mail.example' });
  expect(splitAccount('13800138000')).toEqual({ dialCode: '', account: '13800138000' });
  expect([subAccountLogin('x-login-1'), subAccountLogin('login')]).toEqual(['login', '']);
});

test.each([
  // dial code, text, good for a registration, good for a recovery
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
])('%s %s can be an account: %s, %s', (dialCode, text, registration, recovery) => {
  expect(isAccountValid(dialCode, text)).toBe(registration);
  expect(isAccountValid(dialCode, text, strictEmailPattern)).toBe(recovery);
});

test('countries: their order, what a search finds, and who names a shared code', () => {
  setLanguage('en');
  const [first, ...others] = countryTable.map(({ en }) => en.toLowerCase());
  expect([first, others]).toEqual(['china', others.toSorted()]);

  const findNames = (text: string) => searchCountries(text).map(localizedName);
  expect(findNames('中国')).toEqual(['China', 'Hongkong', 'Macao', 'Taiwan']);
  expect(findNames('44')).toEqual(['Angola', 'Bermuda', 'Guernsey', 'Isle of Man', 'Jersey', 'United Kiongdom']);
  expect([findNames('china'), findNames('  ').length]).toEqual([[], countryTable.length]);

  expect(['+1', '+7', '+44', '+999'].map(countryName)).toEqual(['USA', 'Russia', 'United Kiongdom', undefined]);
  setLanguage('zh');
  expect(countryName('+44')).toBe('英国');
});

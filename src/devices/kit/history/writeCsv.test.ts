import { expect, test, vi } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { setLanguage } from '../../../shell/i18n';
import { mockFiles } from '../../../testing/mocks';
import { daoChuShuJu } from './writeCsv';

test.each([
  ['Lab PSU', 'Lab PSU20240307091505.csv'],
  ['../电源\\b:?\n', '_._电源_b___20240307091505.csv'],
])('writes the export of %j to a file and shares it', async (nickName, name) => {
  vi.useFakeTimers({ now: new Date(2024, 2, 7, 9, 15, 5) });
  const folder = mockFiles();
  await daoChuShuJu(nickName, 'Day,Time,Voltage(V)', [['3-7', '09:15:00', '12.00']], 'ERR00007');
  expect([...folder.saved]).toEqual([
    [name, '\uFEFFCompany: Velmorax\r\nDay,Time,Voltage(V)\r\n3-7,09:15:00,12.00\r\n'],
  ]);
  expect(folder.shared).toEqual([name]);
});

test.each([
  ['-12.50', '-12.50'],
  [' 007.10', ' 007.10'],
  ['+5', '+5'],
  [7, '7'],
  [undefined, ''],
  ['a=b - c', 'a=b - c'],
  ['"open', '"""open"'],
  ['21,5', '"21,5"'],
  ['=HYPERLINK("http://x")', `"'=HYPERLINK(""http://x"")"`],
  ['--', "'--"],
  ['@SUM(A1)', "'@SUM(A1)"],
  ['-1+1', "'-1+1"],
  ['＝1+1', "'＝1+1"],
  ['\u200b=1+1', "'\u200b=1+1"],
  ['5;"=2+2"', `"5;'""=2+2"""`],
  ['1\r\n=1+1\n', '1 =1+1 '],
  ['\n=1+1', "' =1+1"],
])('writes the logged value %j as %s', async (loggedValue, cell) => {
  const folder = mockFiles();
  await daoChuShuJu('Lab PSU', '=', [[loggedValue, 'end']], '');
  expect([...folder.saved.values()][0]!.split('\r\n').slice(1)).toEqual(['=', `${cell},end`, '']);
});

test("shows an alert and shares nothing if the file can't be written", async () => {
  setLanguage('en');
  const folder = Object.assign(mockFiles(), { isWritable: false });
  await daoChuShuJu('Lab PSU', '', [], 'ERR00007');
  expect([alerts.at(-1)?.message, folder.shared]).toEqual(['ERR00007 Export failed', []]);
});

test('writes each row of a long export once and in order', async () => {
  vi.useRealTimers();
  const folder = mockFiles();
  const rows = Array.from({ length: 12_345 }, (_, n) => [n]);
  await daoChuShuJu('Lab PSU', 'n', rows, 'ERR00007');
  expect([...folder.saved.values()][0]!.split('\r\n').slice(2)).toEqual([...rows.map(String), '']);
});

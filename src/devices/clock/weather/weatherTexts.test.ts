import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import { setLanguage } from '../../../shell/i18n';
import { conditionIcons } from './conditionIcons';
import { parseForecast } from './forecast';
import {
  aqiText,
  chartOption,
  formatDateIn,
  formatDegrees,
  getHuDesc,
  getTempDesc,
  fractionOfDayRange,
} from './weatherTexts';

beforeEach(() => setLanguage('en'));

test.each<[string, (value: number) => unknown, number[], string]>([
  [
    '℃ indoors',
    c => getTempDesc(c, '℃'),
    [-10.1, -10, 15, 15.1, 25, 25.1, 35, 35.1],
    'Freeze Cold Cold Well Well Hot Hot Heat',
  ],
  ['℉ indoors', f => getTempDesc(f, '℉'), [14, 59, 77, 95, 96], 'Cold Cold Well Hot Heat'],
  ['humidity', getHuDesc, [39.9, 40, 70, 70.1], 'Dry Well Well Wet'],
  ['℃', c => formatDegrees(c, '℃'), [25.9, -2.6, -0.5], '25 -2 0'],
  ['℉', c => formatDegrees(c, '℉'), [25, 26, -2.4], '77 78 27'],
  [
    'air',
    aqi => aqiText(aqi).slice(5),
    [50, 51, 101, 200, 201, 301],
    'Good Moderate Unhealthy Unhealthy Very Unhealthy Hazardous',
  ],
  [
    'the bar',
    temp =>
      fractionOfDayRange({ temp, info: '', wdir: '', wlv: '' }, { templ: 20, temph: 30, info: '', wdir: '', wlv: '' }),
    [15, 25, 31],
    '0 0.5 1',
  ],
])('%s', (_, format, values, expected) => expect(values.map(format).join(' ')).toBe(expected));

test('dates follow the calendar through a change of the clocks', () => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  onTestFinished(() => void vi.unstubAllEnvs());
  expect([1, 2].map(days => formatDateIn(days, new Date(2024, 2, 30, 23, 30)))).toEqual(['3-31', '4-1']);
});

test('the chart gets short numbers, and a gap for what is none', () => {
  const { days } = parseForecast({ '7dayList': [{ temph: '-18', templ: 'cold' }, null] });
  expect(chartOption(days, '℉').series).toMatchObject([{ data: [-0.4] }, { data: [null] }]);
});

test('every code of the weather service has a picture, and no other', () => {
  const codes = '100-104 150-153 300-318 350-351 399-410 456-457 499-504 507-515 800-807 900-900 999-999'
    .split(' ')
    .map(range => range.split('-').map(Number))
    .flatMap(([first = 0, last = 0]) => Array.from({ length: last - first + 1 }, (_, n) => first + n));
  expect([...conditionIcons.keys()].sort((a, b) => a - b)).toEqual(codes);
});

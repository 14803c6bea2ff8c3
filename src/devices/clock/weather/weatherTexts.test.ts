import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import { setLanguage } from '../../../shell/i18n';
import { conditionIcons } from './conditionIcons';
import { parseForecast } from './forecast';
import {
  formatAqi,
  chartOption,
  formatDateAfterDays,
  formatDegrees,
  getHuDesc,
  getTempDesc,
  calculateDayRangeFraction,
} from './weatherTexts';

beforeEach(() => setLanguage('en'));

test.each<[string, (value: number) => unknown, number[], string]>([
  [
    'describes indoor temperatures in ℃',
    c => getTempDesc(c, '℃'),
    [-10.1, -10, 15, 15.1, 25, 25.1, 35, 35.1],
    'Freeze Cold Cold Well Well Hot Hot Heat',
  ],
  ['describes indoor temperatures in ℉', f => getTempDesc(f, '℉'), [14, 59, 77, 95, 96], 'Cold Cold Well Hot Heat'],
  ['describes the humidity', getHuDesc, [39.9, 40, 70, 70.1], 'Dry Well Well Wet'],
  ['formats ℃', c => formatDegrees(c, '℃'), [25.9, -2.6, -0.5], '25 -2 0'],
  ['formats ℉', c => formatDegrees(c, '℉'), [25, 26, -2.4], '77 78 27'],
  [
    'describes the air quality',
    aqi => formatAqi(aqi).slice(5),
    [50, 51, 101, 200, 201, 301],
    'Good Moderate Unhealthy Unhealthy Very Unhealthy Hazardous',
  ],
  [
    "calculates the position in the day's temperature range",
    temp =>
      calculateDayRangeFraction(
        { temp, info: '', wdir: '', wlv: '' },
        { templ: 20, temph: 30, info: '', wdir: '', wlv: '' },
      ),
    [15, 25, 31],
    '0 0.5 1',
  ],
])('%s', (_, format, values, expected) => expect(values.map(format).join(' ')).toBe(expected));

test('counts days correctly when daylight saving time starts', () => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  onTestFinished(() => void vi.unstubAllEnvs());
  expect([1, 2].map(days => formatDateAfterDays(days, new Date(2024, 2, 30, 23, 30)))).toEqual(['3-31', '4-1']);
});

test('the chart gets rounded numbers, and a gap if a temperature is missing', () => {
  const { days } = parseForecast({ '7dayList': [{ temph: '-18', templ: 'cold' }, null] });
  expect(chartOption(days, '℉').series).toMatchObject([{ data: [-0.4] }, { data: [null] }]);
});

test('has an icon for exactly the codes of the weather service', () => {
  const codes = '100-104 150-153 300-318 350-351 399-410 456-457 499-504 507-515 800-807 900-900 999-999'
    .split(' ')
    .map(range => range.split('-').map(Number))
    .flatMap(([first = 0, last = 0]) => Array.from({ length: last - first + 1 }, (_, n) => first + n));
  expect([...conditionIcons.keys()].sort((a, b) => a - b)).toEqual(codes);
});

/** Weather and indoor climate in words and numbers. */
import { DateUtils } from '../../../shell/dates';
import { I18n, joinTexts, t, type TextKey } from '../../../shell/i18n';
import type { ChartOption } from '../../../widgets/charts/ChartWebView';
import { truncateDecimal, roundDecimal } from '../../kit/readings/decimals';
import { toCelsius, toFahrenheit } from '../../kit/readings/degrees';
import type { Conditions, Day, Now } from './forecast';

export type TempUnit = '℃' | '℉';

export function getTempDesc(value: number, unit: TempUnit): string {
  const celsius = unit === '℉' ? toCelsius(value) : value;
  if (celsius < -10) return t('WEATHER防冻伤');
  if (celsius <= 15) return t('WEATHER寒冷');
  if (celsius <= 25) return t('WEATHER舒适');
  return t(celsius <= 35 ? 'WEATHER炎热' : 'WEATHER防暑');
}

export const getHuDesc = (value: number): string =>
  t(value < 40 ? 'WEATHER干燥' : value <= 70 ? 'WEATHER舒适' : 'WEATHER潮湿');

const convertToUnit = (celsius: number | undefined, unit: TempUnit) =>
  unit === '℃' || celsius === undefined ? celsius : toFahrenheit(celsius);

/** Whole degrees, cut toward zero. */
export const formatDegrees = (celsius: number | undefined, unit: TempUnit): string =>
  truncateDecimal(convertToUnit(celsius, unit), 0) ?? '--';

export const windLevel = ({ wlv }: Conditions): string =>
  !wlv ? '--' : I18n.locale === 'en' ? `Lv${wlv}` : `${wlv}级`;
export const windText = (wind: Conditions): string => joinTexts(wind.wdir, windLevel(wind));

const aqiGrades: [above: number, TextKey][] = [
  [300, 'WEATHER严重'],
  [200, 'WEATHER重度'],
  [150, 'WEATHER中度'],
  [100, 'WEATHER轻度'],
  [50, 'WEATHER良'],
];

export const aqiText = (aqi: number): string =>
  joinTexts(t('WEATHERAQI'), ':', t(aqiGrades.find(([above]) => aqi > above)?.[1] ?? 'WEATHER优'));

/** By the calendar: not every day has 24 hours. */
export const formatDateIn = (days: number, today = new Date()): string =>
  DateUtils.formatDate(new Date(today.getFullYear(), today.getMonth(), today.getDate() + days, 12), 'M-d');

/** Where the temperature of the moment lies between the day's low (0) and high (1). */
export function fractionOfDayRange({ temp }: Now, { templ = 0, temph = templ }: Day): number | undefined {
  if (temp === undefined) return undefined;
  return temp <= templ ? 0 : temp >= temph ? 1 : (temp - templ) / (temph - templ);
}

/** The highs and lows of these days. */
export function chartOption(days: Day[], unit: TempUnit): ChartOption {
  const createSeries = (field: 'temph' | 'templ') =>
    ({
      type: 'line',
      smooth: true,
      // Above its point, a low would stand on the line of the highs.
      label: { show: true, position: field === 'temph' ? 'top' : 'bottom' },
      data: days.map(day =>
        day[field] === undefined ? null : Number(roundDecimal(convertToUnit(day[field], unit), 1)),
      ),
    }) as const;
  return {
    xAxis: { type: 'category', data: ['1', '2', '3', '4', '5', '6', '7'], show: false },
    // From zero on, a warm week would be two flat lines close together.
    yAxis: { show: false, min: 'dataMin', max: 'dataMax' },
    series: [
      { ...createSeries('temph'), itemStyle: { color: '#FF0000' }, lineStyle: { color: '#FF0000', width: 2 } },
      {
        ...createSeries('templ'),
        itemStyle: { color: '#00B0F0' },
        lineStyle: { color: '#00B0F0', width: 1, opacity: 0.8 },
      },
    ],
    // Room for the labels of the highest and the lowest point.
    grid: { top: 26, bottom: 26, left: 0, right: 0 },
  };
}

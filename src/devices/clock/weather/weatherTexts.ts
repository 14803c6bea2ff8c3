/** Formats the weather and the indoor climate. */
import { DateUtils } from '../../../shell/dates';
import { I18n, joinTexts, t, type TextKey } from '../../../shell/i18n';
import type { ChartOption } from '../../../widgets/charts/ChartWebView';
import { truncateDecimal, roundDecimal } from '../../kit/readings/decimals';
import { toCelsius, toFahrenheit } from '../../kit/readings/temperatureUnits';
import type { Conditions, Day, Now } from './forecast';

export type TempUnit = '℃' | '℉';

/** Describes an indoor temperature, such as "Cold". */
export function getTempDesc(value: number, unit: TempUnit): string {
  const celsius = unit === '℉' ? toCelsius(value) : value;
  if (celsius < -10) return t('WEATHER防冻伤');
  if (celsius <= 15) return t('WEATHER寒冷');
  if (celsius <= 25) return t('WEATHER舒适');
  return t(celsius <= 35 ? 'WEATHER炎热' : 'WEATHER防暑');
}

/** Describes an indoor humidity, such as "Dry". */
export function getHuDesc(value: number): string {
  if (value < 40) return t('WEATHER干燥');
  return t(value <= 70 ? 'WEATHER舒适' : 'WEATHER潮湿');
}

const convertToUnit = (celsius: number | undefined, unit: TempUnit) =>
  unit === '℃' || celsius === undefined ? celsius : toFahrenheit(celsius);

/** Formats a temperature without decimals, rounded toward zero. */
export const formatDegrees = (celsius: number | undefined, unit: TempUnit): string =>
  truncateDecimal(convertToUnit(celsius, unit), 0) ?? '--';

export function formatWindLevel({ wlv }: Conditions): string {
  if (!wlv) return '--';
  return I18n.locale === 'en' ? `Lv${wlv}` : `${wlv}级`;
}

export const formatWind = (wind: Conditions): string => joinTexts(wind.wdir, formatWindLevel(wind));

const aqiGrades: { above: number; text: TextKey }[] = [
  { above: 300, text: 'WEATHER严重' },
  { above: 200, text: 'WEATHER重度' },
  { above: 150, text: 'WEATHER中度' },
  { above: 100, text: 'WEATHER轻度' },
  { above: 50, text: 'WEATHER良' },
];

/** Formats the grade of an air quality index, such as "aqi: Good". */
export function formatAqi(aqi: number): string {
  const grade = aqiGrades.find(({ above }) => aqi > above);
  return joinTexts(t('WEATHERAQI'), ':', t(grade?.text ?? 'WEATHER优'));
}

/** Formats the date `days` after `today`. Doesn't count hours, because a day can have 23 or 25 of them. */
export const formatDateAfterDays = (days: number, today = new Date()): string =>
  DateUtils.formatDate(new Date(today.getFullYear(), today.getMonth(), today.getDate() + days, 12), 'M-d');

/** Position of the current temperature between the day's lowest (0) and highest (1) temperature. */
export function calculateDayRangeFraction({ temp }: Now, { templ = 0, temph = templ }: Day): number | undefined {
  if (temp === undefined) return undefined;
  if (temp <= templ) return 0;
  if (temp >= temph) return 1;
  return (temp - templ) / (temph - templ);
}

/** Chart options for the highest and lowest temperatures of these days. */
export function chartOption(days: Day[], unit: TempUnit): ChartOption {
  const toChartValue = (celsius: number | undefined) =>
    celsius === undefined ? null : Number(roundDecimal(convertToUnit(celsius, unit), 1));
  const createSeries = (field: 'temph' | 'templ') =>
    ({
      type: 'line',
      smooth: true,
      // Labels of the lowest temperatures are below the line, because above it they could cover the other line.
      label: { show: true, position: field === 'temph' ? 'top' : 'bottom' },
      data: days.map(day => toChartValue(day[field])),
    }) as const;
  return {
    xAxis: { type: 'category', data: ['1', '2', '3', '4', '5', '6', '7'], show: false },
    // If the axis started at 0, a warm week would be shown as two flat lines close together.
    yAxis: { show: false, min: 'dataMin', max: 'dataMax' },
    series: [
      { ...createSeries('temph'), itemStyle: { color: '#FF0000' }, lineStyle: { color: '#FF0000', width: 2 } },
      {
        ...createSeries('templ'),
        itemStyle: { color: '#00B0F0' },
        lineStyle: { color: '#00B0F0', width: 1, opacity: 0.8 },
      },
    ],
    // Space for the labels of the highest and the lowest point.
    grid: { top: 26, bottom: 26, left: 0, right: 0 },
  };
}

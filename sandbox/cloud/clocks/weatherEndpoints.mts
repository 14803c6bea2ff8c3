/**
 * Simulated weather for any city. It depends only on the name of the city and the date, so it stays the same all day.
 */
import { createHash } from 'node:crypto';

import type { Endpoints } from '../endpoints.mts';

const DAY = 24 * 60 * 60_000;

type Translations = [english: string, chinese: string];
/** A kind of weather, with the code that the app uses to choose an icon. */
type Sky = [code: string, ...Translations];

const dryWeather: Sky[] = [
  ['100', 'Sunny', '晴'],
  ['100', 'Sunny', '晴'],
  ['101', 'Cloudy', '多云'],
  ['103', 'Partly cloudy', '晴间多云'],
  ['104', 'Overcast', '阴'],
  ['501', 'Fog', '雾'],
];
const mildWeather: Sky[] = [
  ...dryWeather,
  ['300', 'Shower', '阵雨'],
  ['302', 'Thundershower', '雷阵雨'],
  ['305', 'Light rain', '小雨'],
  ['306', 'Moderate rain', '中雨'],
];
const frostyWeather: Sky[] = [
  ...dryWeather,
  ['400', 'Light snow', '小雪'],
  ['401', 'Moderate snow', '中雪'],
  ['404', 'Sleet', '雨夹雪'],
];
const winds: Translations[] = [
  ['N', '北风'],
  ['NE', '东北风'],
  ['E', '东风'],
  ['SE', '东南风'],
  ['S', '南风'],
  ['SW', '西南风'],
  ['W', '西风'],
  ['NW', '西北风'],
];

/** Returns an integer from 0 to `count` - 1. The same keys always return the same number. */
const hashToNumber = (count: number, ...keys: unknown[]) =>
  createHash('sha1').update(keys.join()).digest().readUInt16BE() % count;

/** Creates the weather of one day. `day` counts the days since 1970. */
function createWeather(day: number, city: string, language: 0 | 1) {
  const pickNumber = (count: number, key: string) => hashToNumber(count, city, day, key);
  const high = hashToNumber(30, city) - 2 + pickNumber(6, 'high');
  const low = high - 5 - pickNumber(5, 'low');
  const skies = high < 3 ? frostyWeather : mildWeather;
  const [code, ...info] = skies[pickNumber(skies.length, 'sky')]!;
  const wind = pickNumber(winds.length, 'wind');
  const level = 1 + pickNumber(3, 'level');
  const aqi = 18 + pickNumber(110, 'air');
  // Codes from 300 mean rain, snow or fog, so the humidity is higher.
  const minHumidity = Number(code) >= 300 ? 72 : 35;
  const commonFields = { info: info[language], code, wdir: winds[wind]![language] };
  return {
    day: { ...commonFields, temph: `${high}`, templ: `${low}`, wlv: `${level}-${level + 1}` },
    now: {
      ...commonFields,
      temp: `${high - 2}`,
      hr: `${minHumidity + pickNumber(25, 'humidity')}`,
      aqi: `${aqi}`,
      pm10: `${Math.round(aqi * 0.9)}`,
      pm25: `${Math.round(aqi * 0.6)}`,
      wcode: `${wind * 45}`,
      wlv: `${level}`,
    },
  };
}

export const weatherEndpoints: Endpoints = {
  anyone: {
    /** Returns the present weather and a forecast for seven days. */
    '/api/weather/getWeatherInfo3'({ readQuery, successResponse, clock }) {
      const { cityName, lang } = readQuery('cityName', 'lang');
      if (!cityName.trim()) return successResponse(null);
      const now = clock.now();
      const localTime = now - new Date(now).getTimezoneOffset() * 60_000;
      const today = Math.floor(localTime / DAY);
      const language = lang === 'zh' ? 1 : 0;
      const week = Array.from({ length: 7 }, (_, i) => createWeather(today + i, cityName, language));
      return successResponse({ '7dayList': week.map(({ day }) => day), cityName, now: week[0]!.now });
    },
  },
};

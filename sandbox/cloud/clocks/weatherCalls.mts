/** The weather of any city: made up from its name and the date, so that it stays the same all day. */
import { createHash } from 'node:crypto';

import type { Calls } from '../call.mts';

type Words = [english: string, chinese: string];
type Sky = [code: string, ...Words];

/**
 * Sunny is listed twice so that an even draw picks it about twice as often as any other sky: 2
 * chances in 6 here, 2 in 10 in `mild`.
 */
const dry: Sky[] = [
  ['100', 'Sunny', '晴'],
  ['100', 'Sunny', '晴'],
  ['101', 'Cloudy', '多云'],
  ['103', 'Partly cloudy', '晴间多云'],
  ['104', 'Overcast', '阴'],
  ['501', 'Fog', '雾'],
];
const mild: Sky[] = [
  ...dry,
  ['300', 'Shower', '阵雨'],
  ['302', 'Thundershower', '雷阵雨'],
  ['305', 'Light rain', '小雨'],
  ['306', 'Moderate rain', '中雨'],
];
const frosty: Sky[] = [
  ...dry,
  ['400', 'Light snow', '小雪'],
  ['401', 'Moderate snow', '中雪'],
  ['404', 'Sleet', '雨夹雪'],
];
/**
 * The clockwise order from north matters, because the index times 45 becomes `wcode`: SE at index
 * 3 gives 135.
 */
const winds: Words[] = [
  ['N', '北风'],
  ['NE', '东北风'],
  ['E', '东风'],
  ['SE', '东南风'],
  ['S', '南风'],
  ['SW', '西南风'],
  ['W', '西风'],
  ['NW', '西北风'],
];

/** Always the same whole number below `count` for the same words. */
const draw = (count: number, ...words: unknown[]) =>
  createHash('sha1').update(words.join()).digest().readUInt16BE() % count;

function weatherOn(day: number, city: string, language: 0 | 1) {
  const pick = (count: number, what: string) => draw(count, city, day, what);
  // The city alone fixes a base from -2 to 27 and the day adds 0 to 5, so a city's highs stay
  // within 5 of each other. A base of 12 with draws of 3 and 2 gives a high of 15 and a low of 8.
  const high = draw(30, city) - 2 + pick(6, 'high');
  const low = high - 5 - pick(5, 'low');
  const skies = high < 3 ? frosty : mild;
  const [code, ...info] = skies[pick(skies.length, 'sky')]!;
  const [wind, level, aqi] = [pick(winds.length, 'wind'), 1 + pick(3, 'level'), 18 + pick(110, 'air')];
  const both = { info: info[language], code, wdir: winds[wind]![language] };
  return {
    day: { ...both, temph: `${high}`, templ: `${low}`, wlv: `${level}-${level + 1}` },
    now: {
      ...both,
      temp: `${high - 2}`,
      hr: `${(Number(code) >= 300 ? 72 : 35) + pick(25, 'humidity')}`,
      aqi: `${aqi}`,
      pm10: `${Math.round(aqi * 0.9)}`,
      pm25: `${Math.round(aqi * 0.6)}`,
      wcode: `${wind * 45}`,
      wlv: `${level}`,
    },
  };
}

export const weatherCalls: Calls = {
  anyone: {
    '/api/weather/getWeatherInfo3'({ query, done, clock }) {
      const { cityName, lang } = query('cityName', 'lang');
      if (!cityName.trim()) return done(null);
      const now = clock.now();
      // The offset is negative east of Greenwich, so subtracting it yields local time and the day
      // changes at local midnight. In UTC+8, 20:00 UTC already counts as the next day.
      const today = Math.floor((now - new Date(now).getTimezoneOffset() * 60_000) / 864e5);
      // The language takes no part in the draws, so both languages show the same weather.
      const week = Array.from({ length: 7 }, (_, i) => weatherOn(today + i, cityName, lang === 'zh' ? 1 : 0));
      return done({ '7dayList': week.map(({ day }) => day), cityName, now: week[0]!.now });
    },
  },
};

/** The back end's weather for a city, read into what the card shows. */
import { t } from '../../../shell/i18n';
import { type Fields, maybeNumber, maybeText, recordsOf, text } from '../../../shell/backEnd/records';
import type { Endpoint } from '../../../shell/backEnd/rest';

export const getWeatherInfo = {
  path: '/api/weather/getWeatherInfo3',
  query: ['cityName', 'lang'],
  token: false,
  contentType: 'application/json',
} satisfies Endpoint;

export interface Conditions {
  info: string;
  /** Chooses the picture. */
  code?: number;
  /** Direction and level of the wind; the level may be a range. */
  wdir: string;
  wlv: string;
}
/** Temperatures are in ℃. */
export interface Day extends Conditions {
  temph?: number;
  templ?: number;
}
export interface Now extends Conditions {
  temp?: number;
  /** Relative humidity. */
  hr?: string;
  aqi?: number;
  pm25?: string;
}
export interface Forecast {
  /** The first is today. */
  days: Day[];
  now?: Now;
}

const conditions: Fields<Conditions> = { info: text, code: maybeNumber, wdir: text, wlv: text };

export function defaultWeatherResult(): Forecast {
  const sunny = { info: t('WEATHER晴朗'), code: 100 };
  return {
    days: Array.from({ length: 7 }, () => ({ ...sunny, temph: 0, templ: 0, wdir: t('WEATHER北风'), wlv: '1-2' })),
    now: { ...sunny, temp: 0, hr: '0', wdir: '', wlv: '0' },
  };
}

/** A result without its days is as good as none. */
export function forecastOf(result: unknown): Forecast {
  const { '7dayList': days, now } = Object(result) as Record<string, unknown>;
  if (!Array.isArray(days)) return defaultWeatherResult();
  return {
    days: recordsOf<Day>(days, { ...conditions, temph: maybeNumber, templ: maybeNumber }),
    now: recordsOf<Now>([now], {
      ...conditions,
      temp: maybeNumber,
      hr: maybeText,
      aqi: maybeNumber,
      pm25: value => (maybeNumber(value) === 0 ? undefined : maybeText(value)),
    })[0],
  };
}

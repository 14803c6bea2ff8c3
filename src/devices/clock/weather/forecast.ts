/** The back end's weather for a city, read into what the card shows. */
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
/** What the service has not told is missing. */
export interface Forecast {
  /** The first is today. */
  days: Day[];
  now?: Now;
}

const conditions: Fields<Conditions> = { info: text, code: maybeNumber, wdir: text, wlv: text };

export function forecastOf(result: unknown): Forecast {
  const { '7dayList': days, now } = Object(result) as Record<string, unknown>;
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

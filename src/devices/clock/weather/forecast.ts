/** The back end's weather for a city, read into what the card shows. */
import { type Fields, asOptionalNumber, asOptionalText, parseRecords, asText } from '../../../shell/backEnd/records';
import type { Endpoint } from '../../../shell/backEnd/rest';

export const getWeatherInfo = {
  path: '/api/weather/getWeatherInfo3',
  query: ['cityName', 'lang'],
  sendsToken: false,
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

const conditionFields: Fields<Conditions> = { info: asText, code: asOptionalNumber, wdir: asText, wlv: asText };

export function parseForecast(result: unknown): Forecast {
  const { '7dayList': days, now } = Object(result) as Record<string, unknown>;
  return {
    days: parseRecords<Day>(days, { ...conditionFields, temph: asOptionalNumber, templ: asOptionalNumber }),
    now: parseRecords<Now>([now], {
      ...conditionFields,
      temp: asOptionalNumber,
      hr: asOptionalText,
      aqi: asOptionalNumber,
      pm25: value => (asOptionalNumber(value) === 0 ? undefined : asOptionalText(value)),
    })[0],
  };
}

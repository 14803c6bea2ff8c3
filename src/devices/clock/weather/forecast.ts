/** Loads and parses the weather forecast for a city. */
import {
  type FieldParsers,
  asOptionalNumber,
  asOptionalText,
  parseRecords,
  asText,
} from '../../../shell/backEnd/records';
import type { Endpoint } from '../../../shell/backEnd/rest';

export const getWeatherInfo = {
  path: '/api/weather/getWeatherInfo3',
  query: ['cityName', 'lang'],
  sendsToken: false,
  contentType: 'application/json',
} satisfies Endpoint;

export interface Conditions {
  /** The conditions as text, such as "Sunny". */
  info: string;
  /** A key of `conditionIcons`. */
  code?: number;
  /** Wind direction. */
  wdir: string;
  /** Wind level. May be a range such as "3-4". */
  wlv: string;
}
/** Temperatures are in ℃. */
export interface Day extends Conditions {
  /** Highest temperature. */
  temph?: number;
  /** Lowest temperature. */
  templ?: number;
}
export interface Now extends Conditions {
  temp?: number;
  /** Relative humidity in percent. */
  hr?: string;
  /** Air quality index. */
  aqi?: number;
  pm25?: string;
}
export interface Forecast {
  /** Starts with today. Empty if there is no forecast. */
  days: Day[];
  now?: Now;
}

export const emptyForecast = (): Forecast => ({ days: [], now: undefined });

const conditionFields: FieldParsers<Conditions> = { info: asText, code: asOptionalNumber, wdir: asText, wlv: asText };

/** Returns an empty forecast if `result` isn't valid. */
export function parseForecast(result: unknown): Forecast {
  const { '7dayList': days, now } = Object(result) as Record<string, unknown>;
  return {
    days: parseRecords<Day>(days, { ...conditionFields, temph: asOptionalNumber, templ: asOptionalNumber }),
    now: parseRecords<Now>([now], {
      ...conditionFields,
      temp: asOptionalNumber,
      hr: asOptionalText,
      aqi: asOptionalNumber,
      // 0 isn't shown, like a missing value.
      pm25: value => (asOptionalNumber(value) === 0 ? undefined : asOptionalText(value)),
    })[0],
  };
}

/** How each family is asked for its upload frequency, tells it, and takes a new one. */
import { DateUtils } from '../../../shell/dates';

export interface Dialect {
  /** Topics, without the device's address. */
  to: string;
  from: string;
  read: () => string;
  readQos: 0 | 1;
  /** Only replies of this method count; without it all do. */
  method?: string;
  /** The reply's list, and where in it the value stands. The unit follows it. */
  list: 'param' | 'ali';
  valueAt: number;
  set: (pair: string) => string;
  mostMinutes: number;
  layout: 'cards' | 'flat';
}

const now = DateUtils.getTimeStamp;

const thermostat: Dialect = {
  to: 'APPWT',
  from: 'PROWT',
  read: () => `{"method":"find","param":"", "time":${now()}}`,
  readQos: 1,
  list: 'param',
  valueAt: 16,
  set: pair => `{"method":"alilog","param":${pair}, "time":${now()}}`,
  mostMinutes: 5,
  layout: 'cards',
};

export const dialects = {
  thermostat,
  coldStore: {
    ...thermostat,
    read: () => `{"method":"setting","param":"", "time":${now()}}`,
    method: 'setting',
    valueAt: 3,
    layout: 'flat',
  },
  /** First-generation supplies and the AC meter: their Wi-Fi module keeps it. */
  wifiModule: {
    to: 'wifimodulewrite',
    from: 'wifimodulereturn',
    read: () => '{"method":"rd"}',
    readQos: 1,
    list: 'ali',
    valueAt: 0,
    set: pair => `{"method":"alilog","param":${pair}}`,
    mostMinutes: 5,
    layout: 'cards',
  },
  secondGeneration: {
    to: 'APPWT',
    from: 'PROWT',
    read: () => `{"method":"ralilog","param":0,"time":${now()}}`,
    readQos: 0,
    method: 'alilog',
    list: 'param',
    valueAt: 0,
    set: pair => `{"method":"walilog","param":${pair}}`,
    mostMinutes: 60,
    layout: 'cards',
  },
} satisfies Record<string, Dialect>;

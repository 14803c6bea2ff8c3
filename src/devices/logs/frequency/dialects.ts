/** How each family is asked for its upload frequency, tells it, and takes a new one. */
import { DateUtils } from '../../../shell/dates';

export interface Dialect {
  /** Topics, without the device's address. */
  commandTopic: string;
  reportTopic: string;
  formatQuery: () => string;
  queryQos: 0 | 1;
  /** Only replies of this method count; without it all do. */
  method?: string;
  /** The reply's list, and where in it the value stands. The unit follows it. */
  listField: 'param' | 'ali';
  valueAt: number;
  formatCommand: (pair: string) => string;
  maxMinutes: number;
  layout: 'cards' | 'flat';
}

const timestamp = DateUtils.getTimeStamp;

const thermostat: Dialect = {
  commandTopic: 'APPWT',
  reportTopic: 'PROWT',
  formatQuery: () => `{"method":"find","param":"", "time":${timestamp()}}`,
  queryQos: 1,
  listField: 'param',
  valueAt: 16,
  formatCommand: pair => `{"method":"alilog","param":${pair}, "time":${timestamp()}}`,
  maxMinutes: 5,
  layout: 'cards',
};

export const dialects = {
  thermostat,
  coldStore: {
    ...thermostat,
    formatQuery: () => `{"method":"setting","param":"", "time":${timestamp()}}`,
    method: 'setting',
    valueAt: 3,
    layout: 'flat',
  },
  /** First-generation supplies and the AC meter: their Wi-Fi module keeps it. */
  wifiModule: {
    commandTopic: 'wifimodulewrite',
    reportTopic: 'wifimodulereturn',
    formatQuery: () => '{"method":"rd"}',
    queryQos: 1,
    listField: 'ali',
    valueAt: 0,
    formatCommand: pair => `{"method":"alilog","param":${pair}}`,
    maxMinutes: 5,
    layout: 'cards',
  },
  secondGeneration: {
    commandTopic: 'APPWT',
    reportTopic: 'PROWT',
    formatQuery: () => `{"method":"ralilog","param":0,"time":${timestamp()}}`,
    queryQos: 0,
    method: 'alilog',
    listField: 'param',
    valueAt: 0,
    formatCommand: pair => `{"method":"walilog","param":${pair}}`,
    maxMinutes: 60,
    layout: 'cards',
  },
} satisfies Record<string, Dialect>;

/** The messages with which the device families query, report and change their upload frequency. */
import { DateUtils } from '../../../shell/dates';

export interface Dialect {
  /** The beginning of the topic. The rest is the MAC address of the device. */
  commandTopic: string;
  /** Like `commandTopic`, for reports. */
  reportTopic: string;
  formatQuery: () => string;
  queryQos: 0 | 1;
  /** If set, only reports with this `method` contain the frequency. */
  method?: string;
  /** The field of the report that contains the list of values. */
  listField: 'param' | 'ali';
  /** The position of the interval in this list. The code of its unit is at the next position. */
  valuePosition: number;
  /** `pair` is the new interval and the code of its unit: "[5,1]" stands for five minutes. */
  formatCommand: (pair: string) => string;
  /** The longest interval between two uploads, in minutes. */
  maxMinutes: number;
  /** With "flat", the cards have no rounded corners and fill the width of the screen. */
  layout: 'cards' | 'flat';
}

const timestamp = DateUtils.getTimeStamp;

const thermostat: Dialect = {
  commandTopic: 'APPWT',
  reportTopic: 'PROWT',
  formatQuery: () => `{"method":"find","param":"", "time":${timestamp()}}`,
  queryQos: 1,
  listField: 'param',
  valuePosition: 16,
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
    valuePosition: 3,
    layout: 'flat',
  },
  /** For first-generation power supplies and the AC meter. Their Wi-Fi module stores the frequency. */
  wifiModule: {
    commandTopic: 'wifimodulewrite',
    reportTopic: 'wifimodulereturn',
    formatQuery: () => '{"method":"rd"}',
    queryQos: 1,
    listField: 'ali',
    valuePosition: 0,
    formatCommand: pair => `{"method":"alilog","param":${pair}}`,
    maxMinutes: 5,
    layout: 'cards',
  },
  /** For second-generation power supplies. */
  secondGeneration: {
    commandTopic: 'APPWT',
    reportTopic: 'PROWT',
    formatQuery: () => `{"method":"ralilog","param":0,"time":${timestamp()}}`,
    queryQos: 0,
    method: 'alilog',
    listField: 'param',
    valuePosition: 0,
    formatCommand: pair => `{"method":"walilog","param":${pair}}`,
    maxMinutes: 60,
    layout: 'cards',
  },
} satisfies Record<string, Dialect>;

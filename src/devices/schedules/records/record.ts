/** Timers, delays and loops, and their endpoints. The back end stores these records and runs their commands. */
import { DateUtils } from '../../../shell/dates';
import { type FieldParsers, asOptionalNumber, parseRecords, asText } from '../../../shell/backEnd/records';
import type { ApiResult, Endpoint } from '../../../shell/backEnd/rest';
import { t } from '../../../shell/i18n';
import type { Screen } from '../../../navigation/Screen';

const createEndpoint = (name: string, ...params: string[]): Endpoint => ({
  path: `/api/${name}`,
  params,
  signInExpiryField: 'none',
});
const createRepeatableEndpoint = (...args: Parameters<typeof createEndpoint>): Endpoint => ({
  ...createEndpoint(...args),
  isRepeatable: true,
});

const deviceIdField = 'userDeviceBusinessId';
const commandIdField = 'zhiXingCommandBusinessid';
const timerFields = ['type', commandIdField, 'xingQi', 'kaiShiTime', 'zhiXingTime', deviceIdField];
const delayFields = [
  'type',
  commandIdField,
  'yanShiTian',
  'yanShiXiaoShi',
  'yanShiFenZhong',
  'kaiShiTime',
  'zhiXingTime',
  deviceIdField,
];
const loopFields = [
  'type',
  'kaiShiZhiXingCommandid',
  'suiHouZhiXingCommandid',
  'kaiShiTime',
  deviceIdField,
  'zhouQiShiChang',
  'suiHouShiJian',
  'state',
];

/** Pass all values as strings, because the back end expects numbers in quotes too. */
export const endpoints = {
  getTimers: createRepeatableEndpoint('device/getAllDingShi', deviceIdField, 'deviceLine', 'fenLu'),
  getDelays: createRepeatableEndpoint('device/getAllDingShi', deviceIdField, 'type', 'fenLu'),
  createTimer: createEndpoint('device/createDingShi', ...timerFields, 'fenLu'),
  createDelay: createEndpoint('device/createDingShi', ...delayFields, 'fenLu'),
  createLoop: createEndpoint('device/createDingShi', ...loopFields, 'fenLu'),
  updateTimer: createEndpoint('device/updateDingShi', 'state', 'businessId', ...timerFields),
  updateDelay: createEndpoint('device/updateDingShi', 'businessId', ...delayFields),
  updateLoop: createEndpoint('device/updateDingShi', ...loopFields, 'businessId', 'fenLu'),
  switchTimer: createEndpoint('device/updateDingShiState', 'businessId', 'state', deviceIdField),
  switchDelay: createEndpoint(
    'device/updateDingShiState',
    'type',
    commandIdField,
    'businessId',
    'state',
    deviceIdField,
  ),
  deleteDingShi: createEndpoint('device/deleteDingShi', 'businessId', deviceIdField),
  getDeviceCommand: createEndpoint('userDevice/getDeviceCommand', 'businessId'),
};

/** A timer, delay or loop. */
export interface DingShiRecord {
  businessId: string;
  /** A code from `recordTypes`. */
  type: string;
  /** A code from `recordStates`. */
  state: string;
  /** The channel of the device. */
  fenLu: string;
  /** For each weekday from Sunday, "1" if the timer runs on that day, else "0". The eighth character has no meaning. */
  xingQi: string;
  /**
   * The start of a delay or loop, or the time of day of a weekly timer, in Unix milliseconds. Requests contain it as
   * text, in Beijing time.
   */
  kaiShiTime: number | undefined;
  /**
   * The time at which a delay runs, or a timer that runs once, in Unix milliseconds. Requests contain it as text, in
   * Beijing time.
   */
  zhiXingTime: number | undefined;
  /** The id of the command to run. */
  zhiXingCommandBusinessid: string;
  /** The name of the command to run. */
  zhiXingCommandName: string;
  /** Whether the command has run. */
  zhiXingWanCheng: boolean;
  /** The days of a delay. */
  yanShiTian: string;
  /** The hours of a delay. */
  yanShiXiaoShi: string;
  /** The minutes of a delay. */
  yanShiFenZhong: string;
  /** The id of a loop's start command. */
  kaiShiZhiXingCommandid: string;
  /** The id of a loop's follow-up command. */
  suiHouZhiXingCommandid: string;
  /** The period of a loop. `formatLoopTimes` describes the format. */
  zhouQiShiChang: string;
  /** The time from a loop's start command to its follow-up command. `formatLoopTimes` describes the format. */
  suiHouShiJian: string;
}

/** Route parameters of all three editors. */
export interface EditorParams {
  deviceBusinessId: string;
  productClassifyBusinessId?: string;
  /** The channel. */
  fenLu?: string | number;
}

/** The weekdays of a timer that has none, in the format of `DingShiRecord.xingQi`. */
export const noDays = '00000000';
export const parseWeekdays = (xingQi: string): number[] => [0, 1, 2, 3, 4, 5, 6].filter(day => xingQi[day] === '1');

/** The limit for valid times, in Unix milliseconds. `formatBjTime` can't format years with five digits. */
const endOfYear9999 = 253_402_000_000_000;

function parseTime(value: unknown): number | undefined {
  const ms = asOptionalNumber(value) ?? -1;
  return ms >= 0 && ms < endOfYear9999 ? ms : undefined;
}

const fieldParsers: FieldParsers<DingShiRecord> = {
  businessId: asText,
  type: asText,
  state: asText,
  fenLu: asText,
  xingQi: value => asText(value).padEnd(noDays.length, '0'),
  kaiShiTime: parseTime,
  zhiXingTime: parseTime,
  zhiXingCommandBusinessid: asText,
  zhiXingCommandName: asText,
  zhiXingWanCheng: value => asText(value) !== '' && asOptionalNumber(value) !== 0,
  yanShiTian: asText,
  yanShiXiaoShi: asText,
  yanShiFenZhong: asText,
  kaiShiZhiXingCommandid: asText,
  suiHouZhiXingCommandid: asText,
  zhouQiShiChang: asText,
  suiHouShiJian: asText,
};

/** Leaves out records without an id, because they could not be changed or deleted. */
export const parseDingShiRecords = (result: unknown): DingShiRecord[] =>
  parseRecords(result, fieldParsers).filter(({ businessId }) => businessId);

export const parseDingShiRecord = (value: unknown): DingShiRecord | undefined => parseDingShiRecords([value])[0];

/**
 * The fields that an editor can replace one by one. The duration of a delay isn't one of them, because it must match
 * the start and the end.
 */
const independentFields = ['type', 'state', 'xingQi', 'zhiXingCommandBusinessid', 'kaiShiTime', 'zhiXingTime'] as const;
/** The back end sends times as Unix milliseconds, but expects them as text. */
const formatFieldForBackEnd = (value: string | number | undefined) =>
  typeof value === 'number' ? DateUtils.formatBjTime(new Date(value)) : asText(value);
export const formatFieldsForBackEnd = (record?: DingShiRecord): Record<string, string> =>
  Object.fromEntries(independentFields.map(name => [name, formatFieldForBackEnd(record?.[name])]));

/**
 * Says that a change has failed because the stored records could not be loaded before it. If there was no response, the
 * toast differs from that of `showFailure`: the change wasn't sent, so it can't have been stored.
 */
export function showLoadFailure(screen: Screen, endpoint: Endpoint, answer: ApiResult | undefined): void {
  if (answer) screen.showFailure(endpoint, answer);
  else screen.toast(t('SC10002'));
}

export const dateOrNow = (ms?: number): Date => DateUtils.formatTimeZone(ms ?? Date.now());

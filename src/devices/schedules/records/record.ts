/** Timers, delays and loops as the back end keeps them, and the calls that read and write them. The back end runs them. */
import { DateUtils } from '../../../shell/dates';
import { type Fields, asOptionalNumber, parseRecords, asText } from '../../../shell/backEnd/records';
import type { Endpoint } from '../../../shell/backEnd/rest';
import { keepChinese } from '../../../shell/i18n';

const endpoint = (name: string, ...params: string[]): Endpoint => ({
  path: `/api/${name}`,
  params,
  signInExpiryField: 'never',
});
const repeatableEndpoint = (...row: Parameters<typeof endpoint>): Endpoint => ({
  ...endpoint(...row),
  isRepeatable: true,
});

const device = 'userDeviceBusinessId';
const command = 'zhiXingCommandBusinessid';
const timer = ['type', command, 'xingQi', 'kaiShiTime', 'zhiXingTime', device];
const delay = ['type', command, 'yanShiTian', 'yanShiXiaoShi', 'yanShiFenZhong', 'kaiShiTime', 'zhiXingTime', device];
const loop = [
  'type',
  'kaiShiZhiXingCommandid',
  'suiHouZhiXingCommandid',
  'kaiShiTime',
  device,
  'zhouQiShiChang',
  'suiHouShiJian',
  'state',
];

/** Every value is handed in as a text: the back end wants numbers in quotes too. */
export const endpoints = {
  getTimers: repeatableEndpoint('device/getAllDingShi', device, 'deviceLine', 'fenLu'),
  getDelays: repeatableEndpoint('device/getAllDingShi', device, 'type', 'fenLu'),
  createTimer: endpoint('device/createDingShi', ...timer, 'fenLu'),
  createDelay: endpoint('device/createDingShi', ...delay, 'fenLu'),
  createLoop: endpoint('device/createDingShi', ...loop, 'fenLu'),
  updateTimer: endpoint('device/updateDingShi', 'state', 'businessId', ...timer),
  updateDelay: endpoint('device/updateDingShi', 'businessId', ...delay),
  updateLoop: endpoint('device/updateDingShi', ...loop, 'businessId', 'fenLu'),
  switchTimer: endpoint('device/updateDingShiState', 'businessId', 'state', device),
  switchDelay: endpoint('device/updateDingShiState', 'type', command, 'businessId', 'state', device),
  deleteDingShi: endpoint('device/deleteDingShi', 'businessId', device),
  getDeviceCommand: endpoint('userDevice/getDeviceCommand', 'businessId'),
};

/** The buttons of the wheels on which a timer gets its date and time. */
export const pickerButtonTexts = { cancel: keepChinese('取消'), confirm: keepChinese('确定') };

export interface DingShiRecord {
  businessId: string;
  /** "0" a once timer, "1" a weekly one, "2" a delay, "3" a loop. */
  type: string;
  /** "0" is enabled. */
  state: string;
  fenLu: string;
  /** Eight characters; the first is Sunday, the last no day. */
  xingQi: string;
  /** Epoch milliseconds, although they are sent as texts at UTC+8. */
  kaiShiTime: number | undefined;
  zhiXingTime: number | undefined;
  zhiXingCommandBusinessid: string;
  zhiXingCommandName: string;
  zhiXingWanCheng: boolean;
  yanShiTian: string;
  yanShiXiaoShi: string;
  yanShiFenZhong: string;
  kaiShiZhiXingCommandid: string;
  suiHouZhiXingCommandid: string;
  zhouQiShiChang: string;
  suiHouShiJian: string;
}

/** What every editor is opened with. */
export interface EditorParams {
  deviceBusinessId: string;
  productClassifyBusinessId?: string;
  fenLu?: string | number;
}

export const noDays = '00000000';
export const selectedDays = (xingQi: string): number[] => [0, 1, 2, 3, 4, 5, 6].filter(day => xingQi[day] === '1');

const endOfYear9999 = 253_402_000_000_000;

function parseTime(value: unknown): number | undefined {
  const ms = asOptionalNumber(value) ?? -1;
  return ms >= 0 && ms < endOfYear9999 ? ms : undefined;
}

const fields: Fields<DingShiRecord> = {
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

/** What has no id is left out: it could be neither changed nor deleted. */
export const parseDingShiRecords = (result: unknown): DingShiRecord[] =>
  parseRecords(result, fields).filter(({ businessId }) => businessId);

export const parseDingShiRecord = (value: unknown): DingShiRecord | undefined => parseDingShiRecords([value])[0];

export const dateOrNow = (ms?: number): Date => DateUtils.formatTimeZone(ms ?? Date.now());

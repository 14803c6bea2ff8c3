/** Timers, delays and loops as the back end keeps them, and the calls that read and write them. The back end runs them. */
import { DateUtils } from '../../../shell/dates';
import { type Fields, maybeNumber, recordsOf, text } from '../../../shell/backEnd/records';
import type { Endpoint } from '../../../shell/backEnd/rest';
import { chinese } from '../../../shell/i18n';

const call = (name: string, ...params: string[]): Endpoint => ({ path: `/api/${name}`, params, signInAgain: 'never' });
const read = (...row: Parameters<typeof call>): Endpoint => ({ ...call(...row), isRepeatable: true });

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
export const calls = {
  getTimers: read('device/getAllDingShi', device, 'deviceLine', 'fenLu'),
  getDelays: read('device/getAllDingShi', device, 'type', 'fenLu'),
  createTimer: call('device/createDingShi', ...timer, 'fenLu'),
  createDelay: call('device/createDingShi', ...delay, 'fenLu'),
  createLoop: call('device/createDingShi', ...loop, 'fenLu'),
  updateTimer: call('device/updateDingShi', 'state', 'businessId', ...timer),
  updateDelay: call('device/updateDingShi', 'businessId', ...delay),
  updateLoop: call('device/updateDingShi', ...loop, 'businessId', 'fenLu'),
  switchTimer: call('device/updateDingShiState', 'businessId', 'state', device),
  switchDelay: call('device/updateDingShiState', 'type', command, 'businessId', 'state', device),
  deleteDingShi: call('device/deleteDingShi', 'businessId', device),
  getDeviceCommand: call('userDevice/getDeviceCommand', 'businessId'),
};

/** The buttons of the wheels on which a timer gets its date and time. */
export const pickerWords = { cancel: chinese('取消'), confirm: chinese('确定') };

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
export const daysOf = (xingQi: string): number[] => [0, 1, 2, 3, 4, 5, 6].filter(day => xingQi[day] === '1');

const endOfYear9999 = 253_402_000_000_000;

function time(said: unknown): number | undefined {
  const ms = maybeNumber(said) ?? -1;
  return ms >= 0 && ms < endOfYear9999 ? ms : undefined;
}

const fields: Fields<DingShiRecord> = {
  businessId: text,
  type: text,
  state: text,
  fenLu: text,
  xingQi: said => text(said).padEnd(noDays.length, '0'),
  kaiShiTime: time,
  zhiXingTime: time,
  zhiXingCommandBusinessid: text,
  zhiXingCommandName: text,
  zhiXingWanCheng: said => text(said) !== '' && maybeNumber(said) !== 0,
  yanShiTian: text,
  yanShiXiaoShi: text,
  yanShiFenZhong: text,
  kaiShiZhiXingCommandid: text,
  suiHouZhiXingCommandid: text,
  zhouQiShiChang: text,
  suiHouShiJian: text,
};

/** What has no id is left out: it could be neither changed nor deleted. */
export const readRecords = (result: unknown): DingShiRecord[] =>
  recordsOf(result, fields).filter(({ businessId }) => businessId);

export const readRecord = (said: unknown): DingShiRecord | undefined => readRecords([said])[0];

export const timeOrNow = (ms?: number): Date => DateUtils.formatTimeZone(ms ?? Date.now());

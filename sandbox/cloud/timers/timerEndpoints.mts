/** Endpoints for a device's timers, delays and loops. */
import { ApiError, type Endpoints, type SignedInCall } from '../endpoints.mts';
import { findBinding } from '../deviceEndpoints.mts';
import { listCommands } from './commands.mts';
import { DELAY, ENABLED, LOOP, ONCE, parseLoopPeriod, WEEKLY, type TimerRecord } from './timerRecord.mts';
import { runIfDueNow } from './startTimers.mts';

/** The format of times in requests, such as "2026-05-31 07:30". */
const TIME = /^\d{4}-\d\d-\d\d \d\d:\d\d$/;
const ID = /^[\w-]*$/;

/** The fields of a record that the app can set, and the format of each field. */
const fieldFormats = {
  type: /^[0-3]$/,
  state: /^[01]$/,
  fenLu: /^[1-3]?$/,
  xingQi: /^[01]{8}$/,
  kaiShiTime: TIME,
  zhiXingTime: TIME,
  zhiXingCommandBusinessid: ID,
  yanShiTian: /^\d{1,3}$/,
  yanShiXiaoShi: /^\d\d?$/,
  yanShiFenZhong: /^\d\d?$/,
  kaiShiZhiXingCommandid: ID,
  suiHouZhiXingCommandid: ID,
  zhouQiShiChang: /^\d{1,3}\|\d{1,3}$/,
  suiHouShiJian: /^\d{4}$/,
} satisfies Partial<Record<keyof TimerRecord, RegExp>>;

/** The fields that a record must contain, by the `type` of the record. */
const requiredFields: Record<string, (keyof TimerRecord)[]> = {
  [ONCE]: ['zhiXingTime'],
  [WEEKLY]: ['kaiShiTime', 'xingQi'],
  [DELAY]: ['kaiShiTime', 'zhiXingTime'],
  [LOOP]: ['kaiShiTime', 'zhouQiShiChang'],
};

export const timerEndpoints: Endpoints = {
  signedIn: {
    /** Returns the commands that a timer can send to the device. */
    '/api/userDevice/getDeviceCommand'(call) {
      const { businessId } = call.readParams('businessId');
      const { device } = findBinding(call, businessId);
      return call.successResponse(listCommands(device, call.isEnglish));
    },

    /**
     * Returns the records of a device. If the request contains no `type`, returns only the timers, without delays and
     * loops. If it contains no `fenLu` (number of an output), returns the records for all outputs.
     */
    '/api/device/getAllDingShi'(call) {
      const { id, device } = findTimerBinding(call);
      const { type, fenLu } = call.readAllParams() as { type?: string | number; fenLu?: string | number };
      const types = type ? [String(type)] : [ONCE, WEEKLY];
      const commands = listCommands(device, call.isEnglish);
      const findCommandName = (commandId?: string) => commands.find(c => c.businessId === commandId)?.name ?? '';
      const records = call.store.timers.filter(
        t => t.userDeviceBusinessId === id && types.includes(t.type) && (!fenLu || t.fenLu === String(fenLu)),
      );
      return call.successResponse(
        records.map(record => ({
          ...record,
          zhiXingCommandName: findCommandName(record.zhiXingCommandBusinessid),
        })),
      );
    },
  },

  members: {
    /** Adds a timer, delay or loop. */
    '/api/device/createDingShi'(call) {
      const record = createUpdatedRecord(call, {
        businessId: call.store.createId('timer'),
        userDeviceBusinessId: findTimerBinding(call).id,
        type: call.readParams('type').type,
        state: ENABLED,
        fenLu: '',
        zhiXingWanCheng: '0',
      });
      call.store.timers.push(record);
      runIfDueNow(call, record);
      return call.successResponse({ businessId: record.businessId }, 'saved');
    },

    /** Changes a timer, delay or loop. */
    '/api/device/updateDingShi'(call) {
      const record = findTimer(call);
      Object.assign(record, createUpdatedRecord(call, record), { zhiXingWanCheng: '0' });
      runIfDueNow(call, record);
      return call.successResponse(null, 'saved');
    },

    /** Enables or disables a timer, delay or loop. */
    '/api/device/updateDingShiState'(call) {
      const record = findTimer(call);
      const { state } = call.readParams('state');
      if (!fieldFormats.state.test(state)) throw new ApiError('unreadable');
      record.state = state;
      runIfDueNow(call, record);
      return call.successResponse();
    },

    /** Deletes a timer, delay or loop. */
    '/api/device/deleteDingShi'(call) {
      const record = findTimer(call);
      call.store.timers = call.store.timers.filter(t => t !== record);
      return call.successResponse(null, 'deleted');
    },
  },
};

/** Finds the device for which the request reads or changes timers, delays or loops. */
function findTimerBinding(call: SignedInCall) {
  const { userDeviceBusinessId } = call.readParams('userDeviceBusinessId');
  return findBinding(call, userDeviceBusinessId);
}

/** Finds the timer, delay or loop that the request reads or changes. */
function findTimer(call: SignedInCall) {
  const { id } = findTimerBinding(call);
  const { businessId } = call.readParams('businessId');
  const timer = call.store.timers.find(t => t.businessId === businessId && t.userDeviceBusinessId === id);
  if (!timer) throw new ApiError('noRecord');
  return timer;
}

/**
 * Returns a copy of `oldRecord` with the new values from the request. Rejects the request if a value is invalid, or if
 * a required field is missing.
 */
function createUpdatedRecord(call: SignedInCall, oldRecord: TimerRecord) {
  const record = { ...oldRecord };
  const sentParams = new Map(Object.entries(call.readAllParams() as object));
  for (const [name, format] of Object.entries(fieldFormats)) {
    if (!sentParams.has(name)) continue;
    const text = String(sentParams.get(name));
    // The app sends times in the time zone UTC+8.
    const value = format === TIME ? Date.parse(`${text.replace(' ', 'T')}+08:00`) : text;
    if (!format.test(text) || Number.isNaN(value)) throw new ApiError('unreadable');
    Object.assign(record, { [name]: value });
  }
  const isIncomplete = requiredFields[record.type]!.some(name => record[name] === undefined);
  const hasNoPeriod = record.type === LOOP && parseLoopPeriod(record) === 0;
  if (isIncomplete || hasNoPeriod) throw new ApiError('missing');
  return record;
}

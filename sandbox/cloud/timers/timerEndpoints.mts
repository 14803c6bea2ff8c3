/** Endpoints for a device's timers, delays and loops. */
import { Refusal, type Endpoints, type SignedInCall } from '../endpoints.mts';
import { findBinding } from '../deviceEndpoints.mts';
import { listCommands } from './commands.mts';
import { DELAY, ENABLED, LOOP, ONCE, loopMinutes, WEEKLY, type TimerRecord } from './record.mts';
import { runIfDueNow } from './running.mts';

const TIME = /^\d{4}-\d\d-\d\d \d\d:\d\d$/;
const ID = /^[\w-]*$/;

/** What an app may write into a record, and in which form. */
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

/** Without these a record of the type could never run. */
const requiredFields: Record<string, (keyof TimerRecord)[]> = {
  [ONCE]: ['zhiXingTime'],
  [WEEKLY]: ['kaiShiTime', 'xingQi'],
  [DELAY]: ['kaiShiTime', 'zhiXingTime'],
  [LOOP]: ['kaiShiTime', 'zhouQiShiChang'],
};

export const timerEndpoints: Endpoints = {
  signedIn: {
    '/api/userDevice/getDeviceCommand': call =>
      call.success(listCommands(findBinding(call, call.params('businessId').businessId).device, call.isEnglish)),

    /** Without a type: the timers, which run once or weekly. Without an output: those of all outputs. */
    '/api/device/getAllDingShi'(call) {
      const { id, device } = findTimerBinding(call);
      const { type, fenLu } = call.allParams() as { type?: string | number; fenLu?: string | number };
      const types = type ? [String(type)] : [ONCE, WEEKLY];
      const commands = listCommands(device, call.isEnglish);
      return call.success(
        call.store.timers
          .filter(t => t.userDeviceBusinessId === id && types.includes(t.type) && (!fenLu || t.fenLu === String(fenLu)))
          .map(record => ({
            ...record,
            zhiXingCommandName: commands.find(c => c.businessId === record.zhiXingCommandBusinessid)?.name ?? '',
          })),
      );
    },
  },

  members: {
    '/api/device/createDingShi'(call) {
      const record = applyParams(call, {
        businessId: call.store.createId('timer'),
        userDeviceBusinessId: findTimerBinding(call).id,
        type: call.params('type').type,
        state: ENABLED,
        fenLu: '',
        zhiXingWanCheng: '0',
      });
      call.store.timers.push(record);
      runIfDueNow(call, record);
      return call.success({ businessId: record.businessId }, 'saved');
    },

    '/api/device/updateDingShi'(call) {
      const record = findTimer(call);
      Object.assign(record, applyParams(call, record), { zhiXingWanCheng: '0' });
      runIfDueNow(call, record);
      return call.success(null, 'saved');
    },

    '/api/device/updateDingShiState'(call) {
      const record = findTimer(call);
      const { state } = call.params('state');
      if (!fieldFormats.state.test(state)) throw new Refusal('unreadable');
      record.state = state;
      runIfDueNow(call, record);
      return call.success();
    },

    '/api/device/deleteDingShi'(call) {
      const record = findTimer(call);
      call.store.timers = call.store.timers.filter(t => t !== record);
      return call.success(null, 'deleted');
    },
  },
};

const findTimerBinding = (call: SignedInCall) =>
  findBinding(call, call.params('userDeviceBusinessId').userDeviceBusinessId);

function findTimer(call: SignedInCall) {
  const { id } = findTimerBinding(call);
  const { businessId } = call.params('businessId');
  const timer = call.store.timers.find(t => t.businessId === businessId && t.userDeviceBusinessId === id);
  if (!timer) throw new Refusal('noRecord');
  return timer;
}

/** A copy of the record with all that the call sends; a refusal leaves the record as it was. */
function applyParams(call: SignedInCall, oldRecord: TimerRecord) {
  const record = { ...oldRecord };
  const sentParams = new Map(Object.entries(call.allParams() as object));
  for (const [name, format] of Object.entries(fieldFormats)) {
    if (!sentParams.has(name)) continue;
    const text = String(sentParams.get(name));
    // Times come as the wall clock at UTC+8 shows them.
    const value = format === TIME ? Date.parse(`${text.replace(' ', 'T')}+08:00`) : text;
    if (!format.test(text) || Number.isNaN(value)) throw new Refusal('unreadable');
    Object.assign(record, { [name]: value });
  }
  const isIncomplete = requiredFields[record.type]!.some(name => record[name] === undefined);
  if (isIncomplete || (record.type === LOOP && !loopMinutes(record))) throw new Refusal('missing');
  return record;
}

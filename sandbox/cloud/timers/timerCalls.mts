/** Endpoints for a device's timers, delays and loops. */
import { Refusal, type Calls, type OwnCall } from '../call.mts';
import { deviceOf } from '../deviceCalls.mts';
import { commandsOf } from './commands.mts';
import { DELAY, ENABLED, LOOP, ONCE, roundOf, WEEKLY, type TimerRecord } from './record.mts';
import { catchUp } from './running.mts';

/**
 * This checks the shape alone. "2024-13-01 00:00" matches although it has no such month, and is
 * refused only by the NaN check in `filled`.
 */
const TIME = /^\d{4}-\d\d-\d\d \d\d:\d\d$/;
/**
 * The empty text matches too, so a record can be saved with no command chosen.
 */
const ID = /^[\w-]*$/;

/** What an app may write into a record, and in which form. */
const forms = {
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
const needs: Record<string, (keyof TimerRecord)[]> = {
  [ONCE]: ['zhiXingTime'],
  [WEEKLY]: ['kaiShiTime', 'xingQi'],
  [DELAY]: ['kaiShiTime', 'zhiXingTime'],
  [LOOP]: ['kaiShiTime', 'zhouQiShiChang'],
};

export const timerCalls: Calls = {
  signedIn: {
    '/api/userDevice/getDeviceCommand': call =>
      call.done(commandsOf(deviceOf(call, call.given('businessId').businessId).device, call.english)),

    /** Without a type: the timers, which run once or weekly. Without an output: those of all outputs. */
    '/api/device/getAllDingShi'(call) {
      const { id, device } = bindingOf(call);
      const { type, fenLu } = call.parameters() as { type?: string | number; fenLu?: string | number };
      // Parameters may come as numbers while records hold text, so 3 becomes "3" before it is
      // compared.
      const types = type ? [String(type)] : [ONCE, WEEKLY];
      const commands = commandsOf(device, call.english);
      // Each record is spread into a new object, so the name in the caller's language never gets
      // into the store. An id that is not among the device's commands gives an empty name.
      return call.done(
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
      // These are only starting values: a sent `state` or `fenLu` replaces them. The two ids and
      // `zhiXingWanCheng` are not in `forms`, so a request cannot set them.
      const record = filled(call, {
        businessId: call.store.id('timer'),
        userDeviceBusinessId: bindingOf(call).id,
        type: call.given('type').type,
        state: ENABLED,
        fenLu: '',
        zhiXingWanCheng: '0',
      });
      call.store.timers.push(record);
      catchUp(call, record);
      return call.done({ businessId: record.businessId }, 'saved');
    },

    '/api/device/updateDingShi'(call) {
      const record = recordOf(call);
      // `filled` finishes before anything is assigned, and the stored object itself is changed, so
      // its place in the list stays. Without the reset to "0", a once timer or delay that has run
      // would not run again.
      Object.assign(record, filled(call, record), { zhiXingWanCheng: '0' });
      catchUp(call, record);
      return call.done(null, 'saved');
    },

    '/api/device/updateDingShiState'(call) {
      const record = recordOf(call);
      const { state } = call.given('state');
      // This call bypasses `filled`, so it has to test the form itself. It leaves
      // `zhiXingWanCheng` alone: enabling a once timer that has run does not make it run again.
      if (!forms.state.test(state)) throw new Refusal('unreadable');
      record.state = state;
      catchUp(call, record);
      return call.done();
    },

    '/api/device/deleteDingShi'(call) {
      const record = recordOf(call);
      call.store.timers = call.store.timers.filter(t => t !== record);
      return call.done(null, 'deleted');
    },
  },
};

/**
 * As a constant declared below `timerCalls`, this can be used only inside the handlers, which run
 * after the module has loaded.
 */
const bindingOf = (call: OwnCall) => deviceOf(call, call.given('userDeviceBusinessId').userDeviceBusinessId);

/**
 * Both ids must match, so a record cannot be reached through another device than its own.
 */
function recordOf(call: OwnCall) {
  const { id } = bindingOf(call);
  const { businessId } = call.given('businessId');
  const found = call.store.timers.find(t => t.businessId === businessId && t.userDeviceBusinessId === id);
  if (!found) throw new Refusal('noRecord');
  return found;
}

/** A copy of the record with all that the call sends; a refusal leaves the record as it was. */
function filled(call: OwnCall, old: TimerRecord) {
  const record = { ...old };
  const sent = new Map(Object.entries(call.parameters() as object));
  for (const [name, form] of Object.entries(forms)) {
    if (!sent.has(name)) continue;
    const text = String(sent.get(name));
    // Times come as the wall clock at UTC+8 shows them.
    const value = form === TIME ? Date.parse(`${text.replace(' ', 'T')}+08:00`) : text;
    // Only a failed `Date.parse` gives NaN here; the other fields are text, for which
    // `Number.isNaN` is false.
    if (!form.test(text) || Number.isNaN(value)) throw new Refusal('unreadable');
    Object.assign(record, { [name]: value });
  }
  // The check comes after the merge, so an update may leave out what the record already has.
  const lacks = needs[record.type]!.some(name => record[name] === undefined);
  // The form lets "0|0" through, but a remainder by a round of 0 is NaN, and the loop would never
  // be due.
  if (lacks || (record.type === LOOP && !roundOf(record))) throw new Refusal('missing');
  return record;
}

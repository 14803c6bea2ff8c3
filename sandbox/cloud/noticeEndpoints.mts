/**
 * Endpoints for the alarm notices of a device. There are four kinds of notices: WeChat messages, phone calls, SMS and
 * e-mails. For each kind, the user can switch the notices on or off, and edit two lists: the receivers, and the alarms
 * that cause a notice.
 */
import { settings } from '../../src/shell/settings.ts';
import { ApiError, type Endpoints, type MessageKey, type SignedInCall } from './endpoints.mts';
import { findBinding } from './deviceEndpoints.mts';
import type { Store } from './store.mts';

/** The fields that contain whether a kind of notice is switched on, by the `type` in the request. */
const switchFields = new Map([
  ['1', 'wechatNotice'],
  ['2', 'phoneNotice'],
  ['3', 'smsNotice'],
  ['4', 'emailNotice'],
]);

const isPhoneNumber = (text: string) => /^\+?\d[\d-]{5,18}$/.test(text);
const isEmailAddress = (text: string) => /^[^\s@]+@[^\s@.]+(\.[^\s@.]+)+$/.test(text);
/** `text` is the phone number or e-mail address of the account, without the dial code. */
const isExistingAccount = (text: string, { accounts }: Store) =>
  accounts.some(a => !a.cancelled && a.phone.endsWith(`-${text}`));

/** Decides who can be added to a list of receivers. The response for an invalid receiver contains `errorMessage`. */
interface ReceiverRule {
  isValid: (receiver: string, store: Store) => boolean;
  errorMessage: MessageKey;
}
/**
 * The rules for the lists of receivers, by the `type` of the list: 1 for phone calls, 2 for SMS, 3 for e-mails and 4
 * for WeChat messages. These numbers differ from the ones in `switchFields`.
 */
const receiverRules = new Map<string, ReceiverRule>([
  ['1', { isValid: isPhoneNumber, errorMessage: 'noPhoneNumber' }],
  ['2', { isValid: isPhoneNumber, errorMessage: 'noPhoneNumber' }],
  ['3', { isValid: isEmailAddress, errorMessage: 'noMailbox' }],
  ['4', { isValid: isExistingAccount, errorMessage: 'noAccount' }],
]);
/** The `type` of the lists of alarms that cause a notice. There is one list for each kind of notice. */
const ALARM_LIST_TYPES = new Set(['11', '12', '13', '14']);

const { products } = settings;
const temperatureAlarms = ['高温报警', '低温报警', '传感器异常', '设备离线'];
const alarmsByClass = {
  [products.thermostatClassId]: temperatureAlarms,
  [products.thermostatV2ClassId]: temperatureAlarms,
  [products.thermostatV2bClassId]: temperatureAlarms,
  [products.multiChannelClassId]: temperatureAlarms,
};
const alarmsByProduct = {
  [products.humidityProductId]: ['液位过高', '液位过低', '传感器异常'],
  [products.thermostatPlainProductId]: ['高温报警', '低温报警', '库温传感器异常', '化霜传感器异常', '设备离线'],
};

/** Returns the alarms of a product as a JSON text, or `undefined` if the product has none. */
export function getProductAlarmsJson({ bindings }: Store, product: string) {
  const binding = bindings.find(b => b.device.record.productBusinessId === product);
  if (!binding) return undefined;
  const { record } = binding.device;
  const names = alarmsByProduct[product] ?? alarmsByClass[record.productClassifyBusinessId];
  return names && JSON.stringify(names.map((name, i) => ({ key: `${i + 1}N`, name })));
}

/** Rejects the request if the device isn't in the user's account. */
const requireDevice = (call: SignedInCall, id: string) => void findBinding(call, id);

// "deviceBusinaessId" is misspelled on purpose, because the app sends the parameter with this name.
export const noticeEndpoints: Endpoints = {
  signedIn: {
    /** Returns which kinds of notices are switched on for a device. */
    '/api/userDevice/getDeviceInfo'(call) {
      const { deviceBusinaessId: id } = call.readQuery('deviceBusinaessId');
      requireDevice(call, id);
      const switches: Record<string, 0 | 1> = {};
      for (const field of switchFields.values())
        switches[field] = call.store.enabledNotices.has(`${id} ${field}`) ? 1 : 0;
      return call.successResponse(switches);
    },

    /** Returns only the list itself, without the usual fields of a response, such as `success`. */
    '/api/userDevice/queryPropertiesList'(call) {
      const { deviceBusinessId, type } = call.readQuery('deviceBusinessId', 'type');
      requireDevice(call, deviceBusinessId);
      return call.store.properties.filter(p => p.deviceBusinessId === deviceBusinessId && p.type === type);
    },
  },

  members: {
    /** Switches a kind of notice on or off for a device. */
    '/api/userDevice/updateNoticSwitch'(call) {
      const { type, value, deviceBusinaessId: id } = call.readQuery('type', 'value', 'deviceBusinaessId');
      requireDevice(call, id);
      if (!switchFields.has(type) || !/^[01]$/.test(value)) throw new ApiError('unreadable');
      const notice = `${id} ${switchFields.get(type)}`;
      if (value === '1') call.store.enabledNotices.add(notice);
      else call.store.enabledNotices.delete(notice);
      return call.successResponse();
    },

    /** Adds a receiver or an alarm to one of the lists of a device. */
    '/api/userDevice/addProperty'(call) {
      const { store } = call;
      const { deviceBusinessId, property, type } = call.readQuery('deviceBusinessId', 'property', 'type');
      requireDevice(call, deviceBusinessId);
      const rule = receiverRules.get(type);
      const isKnownList = rule !== undefined || ALARM_LIST_TYPES.has(type);
      if (!property || !isKnownList) throw new ApiError('missing');
      if (rule && !rule.isValid(property, store)) throw new ApiError(rule.errorMessage);
      const list = store.properties.filter(p => p.deviceBusinessId === deviceBusinessId && p.type === type);
      if (rule && list.some(p => p.propertiesValue === property)) throw new ApiError('listedBefore');
      store.properties.push({
        businessId: store.createId('property'),
        deviceBusinessId,
        type,
        propertiesValue: property,
      });
      return call.successResponse(null, 'saved');
    },

    '/api/userDevice/delProperty'(call) {
      const { store } = call;
      const { businessId } = call.readQuery('businessId');
      const entry = store.properties.find(p => p.businessId === businessId);
      if (!entry) throw new ApiError('noRecord');
      requireDevice(call, entry.deviceBusinessId);
      store.properties = store.properties.filter(p => p !== entry);
      return call.successResponse(null, 'deleted');
    },
  },
};

/** Endpoints for a device's alarm notices: which channels are on, who receives them, and which alarms go where. */
import { settings } from '../../src/shell/settings.ts';
import { Refusal, type Calls, type Said } from './call.mts';
import { deviceOf } from './deviceCalls.mts';
import type { Store } from './store.mts';

/** By the `type` of a switch. */
const flags = new Map([
  ['1', 'wechatNotice'],
  ['2', 'phoneNotice'],
  ['3', 'smsNotice'],
  ['4', 'emailNotice'],
]);

/**
 * Gives the key of the refusal if the value is unfit and false if it fits, so a caller can throw
 * whatever comes back truthy.
 */
type Check = (value: string, store: Store) => Said | false;
/**
 * After an optional plus come one digit and then 5 to 18 digits or hyphens. "+86-13800138000"
 * passes: the 8 is followed by 13 such characters.
 */
const phoneNumber: Check = value => !/^\+?\d[\d-]{5,18}$/.test(value) && 'noPhoneNumber';

/** Why a receiver is refused, by the `type` of its list. */
const receivers = new Map<string, Check>([
  ['1', phoneNumber],
  ['2', phoneNumber],
  ['3', value => !/^[^\s@]+@[^\s@.]+(\.[^\s@.]+)+$/.test(value) && 'noMailbox'],
  ['4', (value, { accounts }) => !accounts.some(a => !a.cancelled && a.phone.endsWith(`-${value}`)) && 'noAccount'],
]);
/** The lists of the alarms that go out on each channel. */
const ITEM_LISTS = new Set(['11', '12', '13', '14']);

const { products } = settings;
const temperature = ['高温报警', '低温报警', '传感器异常', '设备离线'];
/**
 * Asked only when the product itself has no entry in alarmsOfProduct. The four classes share one
 * array, so a change to it reaches all of them.
 */
const alarmsOfClass = {
  [products.thermostatClassId]: temperature,
  [products.thermostatV2ClassId]: temperature,
  [products.thermostatV2bClassId]: temperature,
  [products.multiChannelClassId]: temperature,
};
/**
 * Looked up before alarmsOfClass, so a product named here keeps its own alarms whatever its class
 * is.
 */
const alarmsOfProduct = {
  [products.humidityProductId]: ['液位过高', '液位过低', '传感器异常'],
  [products.thermostatPlainProductId]: ['高温报警', '低温报警', '库温传感器异常', '化霜传感器异常', '设备离线'],
};

/** The configuration value under a product's id: the alarms that it can tell of, as a JSON text. */
export function noticeItems({ bindings }: Store, product: string) {
  // The class id is known only from a device's record, so a product without any binding has no
  // items and the result is undefined.
  const record = bindings.find(b => b.device.record.productBusinessId === product)?.device.record;
  const names = record && (alarmsOfProduct[product] ?? alarmsOfClass[record.productClassifyBusinessId]);
  // The keys come from the position, counted from 1: '液位过低' is second in its list and gets "2N".
  // Reordering a list therefore changes what its keys mean.
  return names && JSON.stringify(names.map((name, i) => ({ key: `${i + 1}N`, name })));
}

// "deviceBusinaessId" is spelled so on the wire.
export const noticeCalls: Calls = {
  signedIn: {
    '/api/userDevice/getDeviceInfo'(call) {
      const { deviceBusinaessId: id } = call.query('deviceBusinaessId');
      deviceOf(call, id);
      // The entry is built just as updateNoticSwitch writes it, device id, space and flag. A
      // switch that was never set has no entry and reads as 0.
      const on = (flag: string) => Number(call.store.noticesOn.has(`${id} ${flag}`));
      return call.done(Object.fromEntries([...flags.values()].map(flag => [flag, on(flag)])));
    },

    /** Answers with the bare list. */
    '/api/userDevice/queryPropertiesList'(call) {
      const { deviceBusinessId, type } = call.query('deviceBusinessId', 'type');
      deviceOf(call, deviceBusinessId);
      return call.store.properties.filter(p => p.deviceBusinessId === deviceBusinessId && p.type === type);
    },
  },

  members: {
    '/api/userDevice/updateNoticSwitch'(call) {
      const { type, value, deviceBusinaessId: id } = call.query('type', 'value', 'deviceBusinaessId');
      deviceOf(call, id);
      // Both values are tested before the set is touched. This also ensures that flags.get finds a
      // name below, so no entry can end in "undefined".
      if (!flags.has(type) || !/^[01]$/.test(value)) throw new Refusal('unreadable');
      // Type 3 with value 1 adds "device-7 smsNotice" for device-7, and value 0 takes it out.
      // Repeating a request changes nothing.
      call.store.noticesOn[value === '1' ? 'add' : 'delete'](`${id} ${flags.get(type)}`);
      return call.done();
    },

    '/api/userDevice/addProperty'(call) {
      const { store } = call;
      const { deviceBusinessId, property, type } = call.query('deviceBusinessId', 'property', 'type');
      deviceOf(call, deviceBusinessId);
      // Undefined for the alarm lists 11 to 14, which pass the next test through ITEM_LISTS and
      // then skip the checks made for receivers.
      const check = receivers.get(type);
      if (!property || !(check || ITEM_LISTS.has(type))) throw new Refusal('missing');
      const fault = check?.(property, store);
      if (fault) throw new Refusal(fault);
      const list = store.properties.filter(p => p.deviceBusinessId === deviceBusinessId && p.type === type);
      // Only receivers must be unique, and only within one list of one device: the same number may
      // stand in lists 1 and 2.
      if (check && list.some(p => p.propertiesValue === property)) throw new Refusal('listedBefore');
      store.properties.push({ businessId: store.id('property'), deviceBusinessId, type, propertiesValue: property });
      return call.done(null, 'saved');
    },

    '/api/userDevice/delProperty'(call) {
      const { store } = call;
      const { businessId } = call.query('businessId');
      const entry = store.properties.find(p => p.businessId === businessId);
      if (!entry) throw new Refusal('noRecord');
      // The request names just the entry, so the device has to be taken from it. That is why the
      // entry is looked up first, and removed only after this call.
      deviceOf(call, entry.deviceBusinessId);
      store.properties = store.properties.filter(p => p !== entry);
      return call.done(null, 'deleted');
    },
  },
};

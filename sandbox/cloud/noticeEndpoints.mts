/** Endpoints for a device's alarm notices: which channels are on, who receives them, and which alarms go where. */
import { settings } from '../../src/shell/settings.ts';
import { Refusal, type Endpoints, type MessageKey } from './endpoints.mts';
import { findBinding } from './deviceEndpoints.mts';
import type { Store } from './store.mts';

/** By the `type` of a switch. */
const switchFields = new Map([
  ['1', 'wechatNotice'],
  ['2', 'phoneNotice'],
  ['3', 'smsNotice'],
  ['4', 'emailNotice'],
]);

type ReceiverCheck = (value: string, store: Store) => MessageKey | false;
const checkPhoneNumber: ReceiverCheck = value => !/^\+?\d[\d-]{5,18}$/.test(value) && 'noPhoneNumber';

/** Why a receiver is refused, by the `type` of its list. */
const receiverChecks = new Map<string, ReceiverCheck>([
  ['1', checkPhoneNumber],
  ['2', checkPhoneNumber],
  ['3', value => !/^[^\s@]+@[^\s@.]+(\.[^\s@.]+)+$/.test(value) && 'noMailbox'],
  ['4', (value, { accounts }) => !accounts.some(a => !a.cancelled && a.phone.endsWith(`-${value}`)) && 'noAccount'],
]);
/** The lists of the alarms that go out on each channel. */
const ITEM_LISTS = new Set(['11', '12', '13', '14']);

const { products } = settings;
const temperatureAlarms = ['高温报警', '低温报警', '传感器异常', '设备离线'];
const alarmsOfClass = {
  [products.thermostatClassId]: temperatureAlarms,
  [products.thermostatV2ClassId]: temperatureAlarms,
  [products.thermostatV2bClassId]: temperatureAlarms,
  [products.multiChannelClassId]: temperatureAlarms,
};
const alarmsOfProduct = {
  [products.humidityProductId]: ['液位过高', '液位过低', '传感器异常'],
  [products.thermostatPlainProductId]: ['高温报警', '低温报警', '库温传感器异常', '化霜传感器异常', '设备离线'],
};

/** The configuration value under a product's id: the alarms that it can tell of, as a JSON text. */
export function noticeItemsJson({ bindings }: Store, product: string) {
  const record = bindings.find(b => b.device.record.productBusinessId === product)?.device.record;
  const names = record && (alarmsOfProduct[product] ?? alarmsOfClass[record.productClassifyBusinessId]);
  return names && JSON.stringify(names.map((name, i) => ({ key: `${i + 1}N`, name })));
}

// "deviceBusinaessId" is spelled so on the wire.
export const noticeEndpoints: Endpoints = {
  signedIn: {
    '/api/userDevice/getDeviceInfo'(call) {
      const { deviceBusinaessId: id } = call.query('deviceBusinaessId');
      findBinding(call, id);
      const isOn = (flag: string) => Number(call.store.enabledNotices.has(`${id} ${flag}`));
      return call.success(Object.fromEntries([...switchFields.values()].map(flag => [flag, isOn(flag)])));
    },

    /** Answers with the bare list. */
    '/api/userDevice/queryPropertiesList'(call) {
      const { deviceBusinessId, type } = call.query('deviceBusinessId', 'type');
      findBinding(call, deviceBusinessId);
      return call.store.properties.filter(p => p.deviceBusinessId === deviceBusinessId && p.type === type);
    },
  },

  members: {
    '/api/userDevice/updateNoticSwitch'(call) {
      const { type, value, deviceBusinaessId: id } = call.query('type', 'value', 'deviceBusinaessId');
      findBinding(call, id);
      if (!switchFields.has(type) || !/^[01]$/.test(value)) throw new Refusal('unreadable');
      call.store.enabledNotices[value === '1' ? 'add' : 'delete'](`${id} ${switchFields.get(type)}`);
      return call.success();
    },

    '/api/userDevice/addProperty'(call) {
      const { store } = call;
      const { deviceBusinessId, property, type } = call.query('deviceBusinessId', 'property', 'type');
      findBinding(call, deviceBusinessId);
      const check = receiverChecks.get(type);
      if (!property || !(check || ITEM_LISTS.has(type))) throw new Refusal('missing');
      const refusal = check?.(property, store);
      if (refusal) throw new Refusal(refusal);
      const list = store.properties.filter(p => p.deviceBusinessId === deviceBusinessId && p.type === type);
      if (check && list.some(p => p.propertiesValue === property)) throw new Refusal('listedBefore');
      store.properties.push({
        businessId: store.createId('property'),
        deviceBusinessId,
        type,
        propertiesValue: property,
      });
      return call.success(null, 'saved');
    },

    '/api/userDevice/delProperty'(call) {
      const { store } = call;
      const { businessId } = call.query('businessId');
      const entry = store.properties.find(p => p.businessId === businessId);
      if (!entry) throw new Refusal('noRecord');
      findBinding(call, entry.deviceBusinessId);
      store.properties = store.properties.filter(p => p !== entry);
      return call.success(null, 'deleted');
    },
  },
};

/** What the sandbox begins with: four accounts, and the virtual devices in their hands. */
import { settings } from '../../src/shell/settings.ts';
import { catalogue, creditTypes } from './credits/catalogue.mts';
import { FRIEND_CATEGORY, RECEIVED_CATEGORY, Store, type Account, type Binding } from './store.mts';
import { DELAY, ENABLED, LOOP, minuteOf, WEEKLY } from './timers/record.mts';
import type { VirtualDevice } from '../types.mts';

/** The account that `npm start` offers. */
export const MAIN = { phone: '+86-13800138000', password: '123456' };

export function seedStore(devices: VirtualDevice[]) {
  const store = new Store();
  store.knownDevices = devices;
  const main = store.addAccount(MAIN.phone, MAIN.password);
  const friend = store.addAccount('+86-13800138001', '123456');
  const abroad = store.addAccount('+1-owner@example.com', '123456');
  store.addAccount(`+86-${settings.visitorAccount}`, settings.visitorPassword, { visitor: true });
  store.addCategory(abroad, 'My devices');

  for (const device of devices) {
    if (device.category === FRIEND_CATEGORY) {
      store.bindDevice(device, store.findOrAddCategory(friend, FRIEND_CATEGORY));
      continue;
    }
    // A device in the category of received ones belongs to the friend, who shares it.
    const ownerBinding =
      device.category === RECEIVED_CATEGORY
        ? store.bindDevice(device, store.findOrAddCategory(friend, FRIEND_CATEGORY))
        : undefined;
    const binding = store.bindDevice(device, store.findOrAddCategory(main, device.category), ownerBinding);
    if (!store.timers.length) addTimers(store, binding);
  }
  addCredits(store, main);
  return store;
}

/** The floor heating's product and the supplies have credits, no other; the orders fill more than a page. */
function addCredits({ ledger, bindings }: Store, account: Account) {
  const { thermostatModeProductId: heating, powerSupplyClassId } = settings.products;
  const supply = bindings.find(b => b.device.record.productClassifyBusinessId === powerSupplyClassId)!.device.record;
  ledger.addCredits(account, creditTypes.logs, supply.productBusinessId, 8600);
  ledger.addCredits(account, creditTypes.logs, heating, 52_400);
  ledger.addCredits(account, creditTypes.voice, heating, 18);
  ledger.addCredits(account, creditTypes.sms, heating, 112);
  for (let daysAgo = 23; daysAgo > 0; daysAgo--) {
    const offer = catalogue[(daysAgo * 5) % catalogue.length]!;
    ledger.placeOrder(account, heating, offer, Date.now() - daysAgo * 1_111_111_000).isPaid = daysAgo % 5 !== 2;
  }
}

/** The first device has a record of each kind, so that its counts show something. None is due for many hours. */
function addTimers(store: Store, { id }: Binding) {
  const timeInHours = (hours: number) => (minuteOf(Date.now()) + hours * 60) * 60_000;
  const records = [
    { type: WEEKLY, xingQi: '01111100', kaiShiTime: timeInHours(-2), zhiXingCommandBusinessid: 'command-on' },
    {
      type: DELAY,
      yanShiTian: '1',
      yanShiXiaoShi: '2',
      yanShiFenZhong: '0',
      kaiShiTime: timeInHours(0),
      zhiXingTime: timeInHours(26),
      zhiXingCommandBusinessid: 'command-off',
    },
    {
      type: LOOP,
      kaiShiTime: timeInHours(48),
      kaiShiZhiXingCommandid: 'command-on',
      suiHouZhiXingCommandid: 'command-off',
      zhouQiShiChang: '1|75',
      suiHouShiJian: '0030',
    },
  ];
  for (const record of records)
    store.timers.push({
      businessId: store.createId('timer'),
      userDeviceBusinessId: id,
      state: ENABLED,
      fenLu: '',
      zhiXingWanCheng: '0',
      ...record,
    });
}

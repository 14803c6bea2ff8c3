/** What the sandbox begins with: four accounts, and the virtual devices in their hands. */
import { settings } from '../../src/shell/settings.ts';
import { catalogue, kinds } from './credits/catalogue.mts';
import { FRIENDS, RECEIVED, Store, type Account, type Binding } from './store.mts';
import { DELAY, ENABLED, LOOP, minuteOf, WEEKLY } from './timers/record.mts';
import type { VirtualDevice } from '../types.mts';

/** The account that `npm start` offers. */
export const MAIN = { phone: '+86-13800138000', password: '123456' };

export function seedStore(devices: VirtualDevice[]) {
  const store = new Store();
  store.built = devices;
  const main = store.addAccount(MAIN.phone, MAIN.password);
  const friend = store.addAccount('+86-13800138001', '123456');
  const abroad = store.addAccount('+1-owner@example.com', '123456');
  store.addAccount(`+86-${settings.visitorAccount}`, settings.visitorPassword, { visitor: true });
  store.addCategory(abroad, 'My devices');

  for (const device of devices) {
    if (device.category === FRIENDS) {
      store.bind(device, store.category(friend, FRIENDS));
      continue;
    }
    // A device in the category of received ones belongs to the friend, who shares it.
    const from = device.category === RECEIVED ? store.bind(device, store.category(friend, FRIENDS)) : undefined;
    const binding = store.bind(device, store.category(main, device.category), from);
    if (!store.timers.length) addTimers(store, binding);
  }
  addCredits(store, main);
  return store;
}

/** The floor heating's product and the supplies have credits, no other; the orders fill more than a page. */
function addCredits({ ledger, bindings }: Store, account: Account) {
  const { thermostatModeProductId: heating, powerSupplyClassId } = settings.products;
  const supply = bindings.find(b => b.device.record.productClassifyBusinessId === powerSupplyClassId)!.device.record;
  ledger.add(account, kinds.logs, supply.productBusinessId, 8600);
  ledger.add(account, kinds.logs, heating, 52_400);
  ledger.add(account, kinds.voice, heating, 18);
  ledger.add(account, kinds.sms, heating, 112);
  for (let age = 23; age > 0; age--) {
    const offer = catalogue[(age * 5) % catalogue.length]!;
    ledger.order(account, heating, offer, Date.now() - age * 1_111_111_000).paid = age % 5 !== 2;
  }
}

/** The first device has a record of each kind, so that its counts show something. None is due for many hours. */
function addTimers(store: Store, { id }: Binding) {
  const inHours = (hours: number) => (minuteOf(Date.now()) + hours * 60) * 60_000;
  const records = [
    { type: WEEKLY, xingQi: '01111100', kaiShiTime: inHours(-2), zhiXingCommandBusinessid: 'command-on' },
    {
      type: DELAY,
      yanShiTian: '1',
      yanShiXiaoShi: '2',
      yanShiFenZhong: '0',
      kaiShiTime: inHours(0),
      zhiXingTime: inHours(26),
      zhiXingCommandBusinessid: 'command-off',
    },
    {
      type: LOOP,
      kaiShiTime: inHours(48),
      kaiShiZhiXingCommandid: 'command-on',
      suiHouZhiXingCommandid: 'command-off',
      zhouQiShiChang: '1|75',
      suiHouShiJian: '0030',
    },
  ];
  for (const record of records)
    store.timers.push({
      businessId: store.id('timer'),
      userDeviceBusinessId: id,
      state: ENABLED,
      fenLu: '',
      zhiXingWanCheng: '0',
      ...record,
    });
}

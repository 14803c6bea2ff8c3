/** Creates the accounts of a new sandbox, with their devices, timers and credits. */
import { settings } from '../../src/shell/settings.ts';
import { catalogue, creditTypes } from './credits/catalogue.mts';
import { FRIEND_CATEGORY, RECEIVED_CATEGORY, Store, type Account, type Binding } from './store.mts';
import { DELAY, ENABLED, LOOP, toWholeMinutes, WEEKLY } from './timers/timerRecord.mts';
import type { SimulatedDevice } from '../types.mts';

/** The account that `npm start` suggests for signing in. */
export const MAIN_ACCOUNT = { phone: '+86-13800138000', password: '123456' };

/**
 * Creates four accounts: the main account, a friend, a user abroad and the visitor account. Adds all devices to them.
 */
export function seedStore(devices: SimulatedDevice[]) {
  const store = new Store();
  store.knownDevices = devices;
  const main = store.addAccount(MAIN_ACCOUNT.phone, MAIN_ACCOUNT.password);
  const friend = store.addAccount('+86-13800138001', '123456');
  const abroad = store.addAccount('+1-owner@example.com', '123456');
  store.addAccount(`+86-${settings.visitorAccount}`, settings.visitorPassword, { visitor: true });
  store.addCategory(abroad, 'My devices');

  for (const device of devices) {
    if (device.category === FRIEND_CATEGORY) {
      store.bindDevice(device, store.findOrAddCategory(friend, FRIEND_CATEGORY));
      continue;
    }
    // The main account has received some devices as shares. Their owner is the friend.
    const ownerBinding =
      device.category === RECEIVED_CATEGORY
        ? store.bindDevice(device, store.findOrAddCategory(friend, FRIEND_CATEGORY))
        : undefined;
    const binding = store.bindDevice(device, store.findOrAddCategory(main, device.category), ownerBinding);
    if (!store.timers.length) seedTimers(store, binding);
  }
  seedCredits(store, main);
  return store;
}

/** Nearly 13 days. */
const MS_BETWEEN_ORDERS = 1_111_111_000;

/** Adds credits for two products, and so many orders that the app shows them on several pages. */
function seedCredits({ ledger, bindings }: Store, account: Account) {
  const { thermostatModeProductId: heating, powerSupplyClassId } = settings.products;
  const supply = bindings.find(b => b.device.record.productClassifyBusinessId === powerSupplyClassId)!.device.record;
  ledger.addCredits(account, creditTypes.logs, supply.productBusinessId, 8600);
  ledger.addCredits(account, creditTypes.logs, heating, 52_400);
  ledger.addCredits(account, creditTypes.voice, heating, 18);
  ledger.addCredits(account, creditTypes.sms, heating, 112);
  // Place the oldest order first, because each new order is added at the beginning of the list.
  for (let orderNumber = 23; orderNumber > 0; orderNumber--) {
    const offer = catalogue[(orderNumber * 5) % catalogue.length]!;
    const placedAt = Date.now() - orderNumber * MS_BETWEEN_ORDERS;
    const order = ledger.placeOrder(account, heating, offer, placedAt);
    order.isPaid = orderNumber % 5 !== 2;
  }
}

/**
 * Adds a timer, a delay and a loop to a device, so that the device's screen shows the number of each. None of them
 * sends a command in the first 20 hours after the start of the sandbox.
 */
function seedTimers(store: Store, { id }: Binding) {
  const timeInHours = (hours: number) => (toWholeMinutes(Date.now()) + hours * 60) * 60_000;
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

/** What the sandbox begins with: four accounts, and the virtual devices in their hands. */
import { settings } from '../../src/shell/settings.ts';
import { RECEIVED, Store, type Binding } from './store.mts';
import type { VirtualDevice } from '../types.mts';

/** The account that `npm start` offers. */
export const MAIN = { phone: '+86-13800138000', password: '123456' };

export function seedStore(devices: VirtualDevice[]) {
  const store = new Store();
  const main = store.addAccount(MAIN.phone, MAIN.password);
  const friend = store.addAccount('+86-13800138001', '123456');
  const abroad = store.addAccount('+1-owner@example.com', '123456');
  store.addAccount(`+86-${settings.visitorAccount}`, settings.visitorPassword, { visitor: true });
  store.addCategory(abroad, 'My devices');

  for (const device of devices) {
    // A device in the category of received ones belongs to the friend, who shares it.
    const from = device.category === RECEIVED ? store.bind(device, store.category(friend, '我的设备')) : undefined;
    const binding = store.bind(device, store.category(main, device.category), from);
    if (!store.timers.length) addTimers(store, binding);
  }
  return store;
}

/** The first device has a timer of each kind, so that its counts show something. */
function addTimers(store: Store, { id }: Binding) {
  const time = { kaiShiTime: Date.now(), zhiXingTime: Date.now() + 3_600_000 };
  const command = { zhiXingCommandBusinessid: 'on', zhiXingCommandName: '开', zhiXingWanCheng: '0' };
  const loop = {
    kaiShiZhiXingCommandid: 'on',
    suiHouZhiXingCommandid: '',
    zhouQiShiChang: '2|0',
    suiHouShiJian: '0000',
  };
  const records = [
    { type: '1', xingQi: '01111100', ...command },
    { type: '2', yanShiTian: '0', yanShiXiaoShi: '1', yanShiFenZhong: '0', ...command },
    { type: '3', ...loop },
  ];
  for (const record of records)
    store.timers.push({
      businessId: store.id('timer'),
      userDeviceBusinessId: id,
      state: '0',
      fenLu: '',
      ...time,
      ...record,
    });
}

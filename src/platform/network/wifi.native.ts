/** Reads the phone's current Wi-Fi network and joins a module's hotspot. */
import { Platform } from 'react-native';

import PhoneNet from '../../../modules/phone-net';
import { NetInfo } from './netInfo';
import type { Wifi } from './wifi';
import { coordinateWifiRequests } from './coordinateWifiRequests';

function findBand(frequency: number | null): '2.4' | '5' | null {
  if (!frequency || frequency < 0) return null;
  return frequency < 3000 ? '2.4' : '5';
}

export const wifi = {
  async getCurrentNetwork() {
    const state = await NetInfo.fetch('wifi');
    if (state.type !== 'wifi') return { ssid: null, band: null };
    // Without a network, Android reports no name, and -1 as the frequency.
    const { ssid, frequency } = state.details;
    return { ssid: ssid || null, band: findBand(frequency) };
  },
  async getHotspotFlow() {
    if (Platform.OS !== 'android') return 'iphone';
    return Platform.Version >= 29 ? 'android' : 'oldAndroid';
  },
  ...coordinateWifiRequests({
    join: (ssid, password) => PhoneNet.join(ssid, password),
    bindToWifi: () => PhoneNet.bindToWifi(),
    leave: () => PhoneNet.leave(),
  }),
} satisfies Wifi;

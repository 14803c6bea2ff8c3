/** Reads the phone's current Wi-Fi network and joins a module's hotspot. */
import { Platform } from 'react-native';

import PhoneNet from '../../../modules/phone-net';
import { NetInfo } from './netInfo';
import type { Wifi } from './wifi';
import { coordinateWifiRequests } from './coordinateWifiRequests';

export const wifi = {
  async getCurrentNetwork() {
    const state = await NetInfo.fetch('wifi');
    if (state.type !== 'wifi') return { ssid: null, band: null };
    // Without a network, Android reports no name, and -1 as the frequency.
    const { ssid, frequency } = state.details;
    return { ssid: ssid || null, band: frequency && frequency > 0 ? (frequency < 3000 ? '2.4' : '5') : null };
  },
  getHotspotFlow: async () =>
    Platform.OS !== 'android' ? 'iphone' : Platform.Version >= 29 ? 'android' : 'oldAndroid',
  ...coordinateWifiRequests({
    join: (ssid, password) => PhoneNet.join(ssid, password),
    bindToWifi: () => PhoneNet.bindToWifi(),
    leave: () => PhoneNet.leave(),
  }),
} satisfies Wifi;

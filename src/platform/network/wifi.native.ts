/** Which Wi-Fi the phone is on, and joining a module's own hotspot. */
import { Platform } from 'react-native';

import PhoneNet from '../../../modules/phone-net';
import { NetInfo } from './netInfo';
import type { Wifi } from './wifi';
import { oneRequestAtATime } from './oneRequestAtATime';

export const wifi = {
  async current() {
    const state = await NetInfo.fetch('wifi');
    if (state.type !== 'wifi') return { ssid: null, band: null };
    // Without a network Android leaves the name out and says -1.
    const { ssid, frequency } = state.details;
    return { ssid: ssid || null, band: frequency && frequency > 0 ? (frequency < 3000 ? '2.4' : '5') : null };
  },
  hotspotFlow: async () => (Platform.OS !== 'android' ? 'iphone' : Platform.Version >= 29 ? 'android' : 'oldAndroid'),
  ...oneRequestAtATime({
    join: (ssid, password) => PhoneNet.join(ssid, password),
    bind: () => PhoneNet.bindToWifi(),
    leave: () => PhoneNet.leave(),
  }),
} satisfies Wifi;

/** Which Wi-Fi the phone is on, and joining a module's own hotspot. */
import PhoneNet from '../../modules/phone-net';
import { NetInfo } from './netInfo';
import type { Wifi } from './wifi';

export const wifi = {
  async current() {
    const state = await NetInfo.fetch('wifi');
    if (state.type !== 'wifi') return { ssid: null, band: null };
    // Without a network Android leaves the name out and says -1.
    const { ssid, frequency } = state.details;
    return { ssid: ssid || null, band: frequency && frequency > 0 ? (frequency < 3000 ? '2.4' : '5') : null };
  },
  join: (ssid, password) => PhoneNet.join(ssid, password),
  leave: () => PhoneNet.leave(),
} satisfies Wifi;

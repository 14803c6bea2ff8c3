/** Reads the phone's current Wi-Fi network and joins a module's hotspot. In a browser, the sandbox simulates both. */
import { callSimulatedPhone } from '../callSimulatedPhone';
import type { HotspotFlow } from '../phoneProtocol';
import { coordinateWifiRequests } from './coordinateWifiRequests';

export interface Wifi extends ReturnType<typeof coordinateWifiRequests> {
  /** `ssid` is `null` without the location permission. An iPhone never reports the band. */
  getCurrentNetwork(): Promise<{ ssid: string | null; band: '2.4' | '5' | null }>;
  getHotspotFlow(): Promise<HotspotFlow>;
}

export const wifi = {
  getCurrentNetwork: () => callSimulatedPhone('wifi.current', {}),
  getHotspotFlow: () => callSimulatedPhone('wifi.hotspotFlow', {}),
  ...coordinateWifiRequests({
    join: (ssid, password) => callSimulatedPhone('wifi.join', { ssid, password }),
    bindToWifi: () => callSimulatedPhone('wifi.bind', {}),
    leave: () => callSimulatedPhone('wifi.leave', {}),
  }),
} satisfies Wifi;

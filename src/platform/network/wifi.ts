/** Which Wi-Fi the phone is on, and joining a module's own hotspot; in a browser the sandbox plays both. */
import { askPhone } from '../askPhone';
import type { HotspotFlow } from '../phoneWire';
import { oneRequestAtATime } from './oneRequestAtATime';

export interface Wifi extends ReturnType<typeof oneRequestAtATime> {
  /** The name needs the location permission; an iPhone never tells the band. */
  current(): Promise<{ ssid: string | null; band: '2.4' | '5' | null }>;
  hotspotFlow(): Promise<HotspotFlow>;
}

export const wifi = {
  current: () => askPhone('wifi.current', {}),
  hotspotFlow: () => askPhone('wifi.hotspotFlow', {}),
  ...oneRequestAtATime({
    join: (ssid, password) => askPhone('wifi.join', { ssid, password }),
    bind: () => askPhone('wifi.bind', {}),
    leave: () => askPhone('wifi.leave', {}),
  }),
} satisfies Wifi;

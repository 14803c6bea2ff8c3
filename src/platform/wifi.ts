/** Which Wi-Fi the phone is on, and joining a module's own hotspot; in a browser the sandbox plays both. */
import { askPhone } from './phoneSocket';

export interface Wifi {
  /** The name needs the location permission; an iPhone never tells the band. */
  current(): Promise<{ ssid: string | null; band: '2.4' | '5' | null }>;
  /** Joins a network and sends all traffic there until `leave`. */
  join(ssid: string, password: string | null): Promise<unknown>;
  leave(): Promise<unknown>;
}

export const wifi = {
  current: () => askPhone('wifi.current', {}),
  join: (ssid, password) => askPhone('wifi.join', { ssid, password }),
  leave: () => askPhone('wifi.leave', {}),
} satisfies Wifi;

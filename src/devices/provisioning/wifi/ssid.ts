/** The name of the network that the phone is on. */
import { wifi } from '../../../platform/network/wifi';

/** Every module that waits in compatibility mode opens a hotspot of this name. */
export const hotspotSsid = 'RavidoriVuzered';

/** Null off Wi-Fi, and while the system hides the name or can't tell it. */
export async function currentSsid(): Promise<string | null> {
  const { ssid } = await wifi.current().catch(() => ({ ssid: null }));
  return ssid === '<unknown ssid>' ? null : ssid;
}

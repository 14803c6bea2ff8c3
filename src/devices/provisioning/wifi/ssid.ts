/** The name of the Wi-Fi network that the phone is connected to. */
import { wifi } from '../../../platform/network/wifi';

/** The hotspots of all modules in compatibility mode have this name. */
export const hotspotSsid = 'RavidoriVuzered';

/** Resolves to `null` without Wi-Fi, or if the system doesn't reveal the name. */
export async function getCurrentSsid(): Promise<string | null> {
  const { ssid } = await wifi.getCurrentNetwork().catch(() => ({ ssid: null }));
  return ssid === '<unknown ssid>' ? null : ssid;
}

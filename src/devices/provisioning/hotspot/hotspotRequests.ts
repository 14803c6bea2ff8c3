/** HTTP requests of the hotspot setup. */
import { http } from '../../../platform/network/http';
import { asText } from '../../../shell/backEnd/records';
import { escapeJson } from '../../../shell/backEnd/rest';
import { settings } from '../../../shell/settings';

export interface ModuleAnswer {
  /** Whether the module has accepted the Wi-Fi settings. */
  accepted: boolean;
  mac: string;
}

/**
 * Sends the Wi-Fi settings to the module whose hotspot the phone has joined. Resolves to `undefined` if there is no
 * valid response. Never rejects, because the error could contain the URL with the password.
 */
export async function sendCredentials(ssid: string, password: string): Promise<ModuleAnswer | undefined> {
  try {
    const credentials = `{"wifi_ssid":"${escapeJson(ssid)}","wifi_password":"${escapeJson(password)}"}`;
    const url = `http://192.168.0.1/config?a=${encodeURIComponent(credentials)}`;
    const answer = await http.request({ url, timeout: 40_000 });
    const { success, result } = JSON.parse(answer.text()) as { success?: unknown; result?: { mac?: unknown } };
    return result ? { accepted: success === true, mac: asText(result.mac) } : undefined;
  } catch {
    return undefined;
  }
}

/** Resolves if the phone has internet access, whatever the response is. */
export function probeInternet(): Promise<unknown> {
  // Without the path, for example "https://example.com".
  const origin = settings.manufacturerSite.split('/', 3).join('/');
  return http.request({ url: `${origin}/velmconfig/default.json?v=${Math.random() * 5}`, timeout: 10_000 });
}

/** The two plain requests of the hotspot flow: to the module, and to see whether the internet is back. */
import { http } from '../../../platform/network/http';
import { asText } from '../../../shell/backEnd/records';
import { escapeJson } from '../../../shell/backEnd/rest';
import { settings } from '../../../shell/settings';

/** Gives nothing without an answer that can be read. No failure goes on from here: the address holds the password. */
export async function sendCredentials(
  ssid: string,
  password: string,
): Promise<{ accepted: boolean; mac: string } | undefined> {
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

/** Any answer will do. */
export function probeInternet(): Promise<unknown> {
  const host = settings.makerSite.split('/', 3).join('/');
  return http.request({ url: `${host}/velmconfig/default.json?v=${Math.random() * 5}` });
}

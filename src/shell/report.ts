/** Reads what a device says over the air: one text in one datagram or one Bluetooth notification. */
import { parseRelaxedJson } from './relaxedJson';

export type Report = Record<string, unknown>;

/** Well above the longest report, the list of a master with every slave that its bus can hold. */
const longest = 32_768;
const decoder = new TextDecoder('utf-8', { fatal: true });

/** What is no report gives nothing but one line on the console, which names the sender. */
export function readReport(bytes: Uint8Array, sender: string): Report | undefined {
  try {
    if (bytes.length > longest) throw new Error(`${bytes.length} bytes`);
    const report = parseRelaxedJson(decoder.decode(bytes));
    if (typeof report !== 'object' || report === null || Array.isArray(report)) throw new Error('no object');
    return report as Report;
  } catch (error) {
    console.warn(`dropped what ${sender} said: ${String(error)}`);
    return undefined;
  }
}

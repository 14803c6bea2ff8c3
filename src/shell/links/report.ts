/** Reads what a device says over the air: one text in one datagram or one Bluetooth notification. */
import { parseRelaxedJson } from './parseRelaxedJson';

export type Report = Record<string, unknown>;

/** Well above the longest report, the list of a master with every slave that its bus can hold. */
const maxLength = 32_768;
const decoder = new TextDecoder('utf-8', { fatal: true });

/** What is no report gives nothing but one line on the console, which names the sender. */
export const readReport = (bytes: Uint8Array, sender: string) =>
  parseReport(bytes, sender, false) as Report | undefined;

/** Over Bluetooth a supply also answers with a bare list: its programs. */
export const readReportOrList = (bytes: Uint8Array, sender: string) => parseReport(bytes, sender, true);

function parseReport(bytes: Uint8Array, sender: string, allowsList: boolean): Report | unknown[] | undefined {
  try {
    if (bytes.length > maxLength) throw new Error(`${bytes.length} bytes`);
    const content = parseRelaxedJson(decoder.decode(bytes));
    if (typeof content !== 'object' || content === null || (Array.isArray(content) && !allowsList))
      throw new Error('no object');
    return content as Report | unknown[];
  } catch (error) {
    console.warn(`dropped what ${sender} said: ${String(error)}`);
    return undefined;
  }
}

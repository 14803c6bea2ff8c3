/** Reads what a device says over the air: one text in one datagram or one Bluetooth notification. */
import { parseRelaxedJson } from './relaxedJson';

export type Report = Record<string, unknown>;

/** Well above the longest report, the list of a master with every slave that its bus can hold. */
const longest = 32_768;
const decoder = new TextDecoder('utf-8', { fatal: true });

/** What is no report gives nothing but one line on the console, which names the sender. */
export const readReport = (bytes: Uint8Array, sender: string) => read(bytes, sender, false) as Report | undefined;

/** Over Bluetooth a supply also answers with a bare list: its programs. */
export const readReportOrList = (bytes: Uint8Array, sender: string) => read(bytes, sender, true);

function read(bytes: Uint8Array, sender: string, orList: boolean): Report | unknown[] | undefined {
  try {
    if (bytes.length > longest) throw new Error(`${bytes.length} bytes`);
    const said = parseRelaxedJson(decoder.decode(bytes));
    if (typeof said !== 'object' || said === null || (Array.isArray(said) && !orList)) throw new Error('no object');
    return said as Report | unknown[];
  } catch (error) {
    console.warn(`dropped what ${sender} said: ${String(error)}`);
    return undefined;
  }
}

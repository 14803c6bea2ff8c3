/**
 * Parses the messages that devices send directly to the phone: one message per LAN datagram or Bluetooth notification.
 */
import { parseRelaxedJson } from './parseRelaxedJson';

/** A message from a device, as parsed from its text. */
export type Report = Record<string, unknown>;

/**
 * The length of the longest message that is accepted, in bytes. The longest known message is far shorter: a master's
 * list of all slaves on a full bus.
 */
const maxLength = 32_768;
const decoder = new TextDecoder('utf-8', { fatal: true });

/** Returns `undefined` if the message isn't an object, and logs a warning that names the sender. */
export const parseReport = (bytes: Uint8Array, sender: string) =>
  parseContent(bytes, sender, false) as Report | undefined;

/** Like `parseReport`, but also accepts a list. Over Bluetooth, a supply sends its programs as one. */
export const parseReportOrList = (bytes: Uint8Array, sender: string) => parseContent(bytes, sender, true);

function parseContent(bytes: Uint8Array, sender: string, allowsList: boolean): Report | unknown[] | undefined {
  try {
    if (bytes.length > maxLength) throw new Error(`${bytes.length} bytes`);
    const content = parseRelaxedJson(decoder.decode(bytes));
    if (typeof content !== 'object' || content === null || (Array.isArray(content) && !allowsList))
      throw new Error('no object');
    return content as Report | unknown[];
  } catch (error) {
    console.warn(`ignored an unreadable message from ${sender}: ${String(error)}`);
    return undefined;
  }
}

/**
 * Parses the messages that devices send directly to the phone, in LAN datagrams or Bluetooth notifications.
 */
import { parseRelaxedJson } from './parseRelaxedJson';

/** A message from a device, as parsed from its text. */
export type Report = Record<string, unknown>;

/** The length of the longest message that is accepted, in bytes. Much longer than any known message. */
const maxLength = 32_768;
const decoder = new TextDecoder('utf-8', { fatal: true });

/**
 * Throws if the message is neither an object nor a list. Over Bluetooth, a power supply sends its programs as a list.
 */
export function parseReportOrList(bytes: Uint8Array): Report | unknown[] {
  if (bytes.length > maxLength) throw new Error(`${bytes.length} bytes`);
  const content = parseRelaxedJson(decoder.decode(bytes));
  if (typeof content !== 'object' || content === null) throw new Error('no object');
  return content as Report | unknown[];
}

/** Returns `undefined` if the message isn't an object, and logs a warning with the sender's name or address. */
export function parseReport(bytes: Uint8Array, sender: string): Report | undefined {
  try {
    const content = parseReportOrList(bytes);
    if (Array.isArray(content)) throw new Error('no object');
    return content;
  } catch (error) {
    console.warn(`ignored an unreadable message from ${sender}: ${String(error)}`);
    return undefined;
  }
}

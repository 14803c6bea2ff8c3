/** The serial line between a Wi-Fi module and the controller behind it: its rates and its addresses. */
import { decimalTextFilter } from '../entry/numberText';

export const baudRates = [9600, 14400, 19200, 38400, 56000, 57600, 115200];

/** What an address field holds after a key: it may be empty. Nothing for what is no address. */
export function parseBusAddress(text: string): string | undefined {
  const digits = decimalTextFilter(text, { decimals: 0 });
  const address = Number(digits);
  if (text.startsWith('-') || (digits && (address < 1 || address > 247))) return undefined;
  return digits && String(address);
}

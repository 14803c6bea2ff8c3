/** The serial bus (Modbus) between a Wi-Fi module and its controller: baud rates and bus addresses. */
import { decimalTextFilter } from '../entry/numberText';

export const baudRates = [9600, 14400, 19200, 38400, 56000, 57600, 115200];

/** Cleans up the text of an address field, which may be empty. `undefined` if it isn't an address from 1 to 247. */
export function parseBusAddress(text: string): string | undefined {
  if (text.startsWith('-')) return undefined;
  const digits = decimalTextFilter(text, { decimals: 0 });
  if (!digits) return '';
  const address = Number(digits);
  const isValidAddress = address >= 1 && address <= 247;
  return isValidAddress ? String(address) : undefined;
}

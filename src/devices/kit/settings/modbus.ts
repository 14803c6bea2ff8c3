/** The serial bus (Modbus) between a Wi-Fi module and its controller: baud rates and bus addresses. */
import { decimalTextFilter } from '../entry/numberText';

export const baudRates = [9600, 14400, 19200, 38400, 56000, 57600, 115200];

/**
 * Returns the bus address in the text of a field, without other characters. Returns an empty text if the field has no
 * digits, and `undefined` if the address isn't between 1 and 247.
 */
export function parseBusAddress(text: string): string | undefined {
  if (text.startsWith('-')) return undefined;
  const digits = decimalTextFilter(text, { decimals: 0 });
  if (!digits) return '';
  const address = Number(digits);
  const isValidAddress = address >= 1 && address <= 247;
  return isValidAddress ? String(address) : undefined;
}

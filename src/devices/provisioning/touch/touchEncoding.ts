/**
 * Encodes a Wi-Fi network's name and password for ESP-Touch. A module that isn't in the network yet can't decrypt
 * datagrams, but it can see their lengths. So the lengths carry the data.
 */

export interface TouchMessage {
  ssid: string;
  /** Six bytes in hex, separated by colons. */
  bssid: string;
  password: string;
  /** The phone's IPv4 address, to which the module replies. */
  address: string;
}

/**
 * These lengths let the module find the Wi-Fi channel, and measure how many bytes the encryption adds to each datagram.
 */
export const guideLengths = [515, 514, 513, 512];

/** Added to each encoded value, as the protocol requires. */
const minLength = 40;
const maxByteIndex = 127;

export function crc8(bytes: readonly number[]): number {
  let crc = 0;
  for (const byte of bytes) {
    crc ^= byte;
    for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? (crc >> 1) ^ 0x8c : crc >> 1;
  }
  return crc;
}

const encodeUtf8 = (text: string) => Array.from(new TextEncoder().encode(text));

/**
 * Returns the lengths of the datagrams, and `total`, which the module repeats in its reply. Throws if the name and the
 * password are too long.
 */
export function encodeTouchMessage(message: TouchMessage): { total: number; lengths: number[] } {
  const ssid = encodeUtf8(message.ssid);
  const password = encodeUtf8(message.password);
  const bssid = message.bssid.split(':').map(pair => parseInt(pair, 16));
  // 9 is the number of bytes before the password: five in front of the address, and the address itself.
  const total = 9 + password.length + ssid.length;
  const head = [total, password.length, crc8(ssid), crc8(bssid)];
  const body = [...message.address.split('.').map(Number), ...password, ...ssid];
  const xor = [...head, ...body].reduce((sum, byte) => sum ^ byte);
  const bytes = [...head, xor, ...body, ...bssid];
  if (bytes.length - 1 > maxByteIndex) throw new Error('too long for Touch');
  // Three datagrams carry a byte: the upper four bits of its checksum and of the byte itself, its index, and the lower
  // bits.
  const lengths = bytes.flatMap((byte, index) => {
    const crc = crc8([byte, index]);
    const upperHalves = 16 * (crc >> 4) + (byte >> 4);
    const lowerHalves = 16 * (crc & 15) + (byte & 15);
    return [minLength + upperHalves, minLength + 256 + index, minLength + lowerHalves];
  });
  return { total, lengths };
}

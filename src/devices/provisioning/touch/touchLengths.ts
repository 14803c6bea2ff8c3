/** ESP-Touch: a network's name and password in the lengths of datagrams, which a module can see before it can read any. */
export interface TouchMessage {
  ssid: string;
  /** Six bytes in hex, with colons. */
  bssid: string;
  password: string;
  /** The phone's IPv4 address, to which the module answers. */
  address: string;
}

/** Lets the module find the channel, and what the air adds to each length. */
export const guideLengths = [515, 514, 513, 512];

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

/** The module repeats `total` in its answer. Throws when the bytes can't all be numbered. */
export function touchLengths(message: TouchMessage): { total: number; lengths: number[] } {
  const [ssid, password] = [encodeUtf8(message.ssid), encodeUtf8(message.password)];
  const bssid = message.bssid.split(':').map(pair => parseInt(pair, 16));
  const total = 9 + password.length + ssid.length;
  const head = [total, password.length, crc8(ssid), crc8(bssid)];
  const body = [...message.address.split('.').map(Number), ...password, ...ssid];
  const xor = [...head, ...body].reduce((sum, byte) => sum ^ byte);
  const bytes = [...head, xor, ...body, ...bssid];
  if (bytes.length - 1 > maxByteIndex) throw new Error('too long for Touch');
  const lengths = bytes.flatMap((byte, number) => {
    const crc = crc8([byte, number]);
    return [16 * (crc >> 4) + (byte >> 4), 256 + number, 16 * (crc & 15) + (byte & 15)].map(part => minLength + part);
  });
  return { total, lengths };
}

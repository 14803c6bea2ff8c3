/** A module's side of Touch: reads the credentials out of the lengths of the datagrams that it overhears. */

export interface Credentials {
  ssid: string;
  password: string;
  /** Where the phone waits for the answer. */
  phone: string;
  /** The count of bytes, which the answer repeats. */
  total: number;
}

const GUIDE = '515,514,513,512';
const BASE = 40;
const HEAD = 9;

function checksum(bytes: Iterable<number>) {
  let sum = 0;
  for (const byte of bytes) {
    sum ^= byte;
    for (let bit = 0; bit < 8; bit++) sum = sum & 1 ? (sum >> 1) ^ 0x8c : sum >> 1;
  }
  return sum;
}

/** Gives what takes one length after the other. It gives the credentials once they are whole, and starts over. */
export function createTouchDecoder() {
  let lastLengths: number[] = [];
  /** By their numbers; there is none before the guide has been heard. */
  let bytes: Map<number, number> | undefined;

  return (length: number): Credentials | undefined => {
    // A byte's number lies between its halves, so no length that follows itself says anything new.
    if (length === lastLengths.at(-1)) return;
    lastLengths = [...lastLengths.slice(-3), length];
    if (lastLengths.join() === GUIDE) bytes ??= new Map();
    if (!bytes) return;

    const [high, position, low] = lastLengths.slice(-3).map(one => one - BASE) as [number, number, number];
    const number = position - 256;
    if (![high, low].every(half => half >= 0 && half < 256) || number < 0 || number > 127) return;
    const byte = ((high & 15) << 4) | (low & 15);
    if (((high & 0xf0) | (low >> 4)) !== checksum([byte, number])) return;
    bytes.set(number, byte);

    const credentials = assembleCredentials(bytes);
    if (credentials) bytes = undefined;
    return credentials;
  };
}

function assembleCredentials(receivedBytes: Map<number, number>): Credentials | undefined {
  const total = receivedBytes.get(0) ?? 0;
  const numbers = Array.from({ length: total + 6 }, (_, number) => number);
  if (total < HEAD || !numbers.every(number => receivedBytes.has(number))) return;
  const bytes = Buffer.from(numbers.map(number => receivedBytes.get(number)!));
  const ssidStart = HEAD + bytes[1]!;
  const ssid = bytes.subarray(ssidStart, total);
  // One of the bytes is the XOR of the others, so all of them together make none.
  const xor = bytes.subarray(0, total).reduce((all, byte) => all ^ byte);
  if (ssidStart > total || xor || checksum(ssid) !== bytes[2] || checksum(bytes.subarray(total)) !== bytes[3]) return;
  const phone = bytes.subarray(5, HEAD).join('.');
  return { ssid: ssid.toString(), password: bytes.subarray(HEAD, ssidStart).toString(), phone, total };
}

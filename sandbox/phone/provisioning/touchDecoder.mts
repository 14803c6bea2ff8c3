/** The module's side of Touch setup: decodes the Wi-Fi credentials from the lengths of the phone's datagrams. */

export interface Credentials {
  ssid: string;
  password: string;
  /** IP address of the phone, to which the module sends its answer. */
  phone: string;
  /** Total length of header, password and network name, in bytes. The answer repeats it. */
  total: number;
}

const GUIDE_LENGTHS = '515,514,513,512';
const LENGTH_OFFSET = 40;
const HEADER_SIZE = 9;

function calculateChecksum(bytes: Iterable<number>) {
  let sum = 0;
  for (const byte of bytes) {
    sum ^= byte;
    for (let bit = 0; bit < 8; bit++) sum = sum & 1 ? (sum >> 1) ^ 0x8c : sum >> 1;
  }
  return sum;
}

/**
 * Decodes one byte from three lengths: the byte's upper half, its index, and its lower half. Each half also contains
 * half of a checksum. Returns `undefined` if the lengths don't encode a byte.
 */
function decodeByte(lengths: number[]) {
  const [high, encodedIndex, low] = lengths.map(length => length - LENGTH_OFFSET) as [number, number, number];
  const index = encodedIndex - 256;
  const areHalvesValid = high >= 0 && high < 256 && low >= 0 && low < 256;
  if (!areHalvesValid || index < 0 || index > 127) return undefined;
  const byte = ((high & 0x0f) << 4) | (low & 0x0f);
  const checksum = (high & 0xf0) | (low >> 4);
  return checksum === calculateChecksum([byte, index]) ? { index, byte } : undefined;
}

/**
 * Returns a function that takes the length of each datagram. The function returns the credentials as soon as they are
 * complete, and then waits for the next ones.
 */
export function createTouchDecoder() {
  let lastLengths: number[] = [];
  /** The decoded bytes by index. `undefined` until the guide lengths have arrived. */
  let bytes: Map<number, number> | undefined;

  return (length: number): Credentials | undefined => {
    // Skip repeated datagrams. If one byte ends with the length that begins the next byte, the first datagram counts
    // for both.
    if (length === lastLengths.at(-1)) return;
    lastLengths = [...lastLengths.slice(-3), length];
    if (lastLengths.join() === GUIDE_LENGTHS) bytes ??= new Map();
    if (!bytes) return;

    const decoded = decodeByte(lastLengths.slice(-3));
    if (!decoded) return;
    bytes.set(decoded.index, decoded.byte);

    const credentials = assembleCredentials(bytes);
    if (credentials) bytes = undefined;
    return credentials;
  };
}

function assembleCredentials(receivedBytes: Map<number, number>): Credentials | undefined {
  const total = receivedBytes.get(0) ?? 0;
  const indexes = Array.from({ length: total + 6 }, (_, number) => number);
  if (total < HEADER_SIZE || !indexes.every(number => receivedBytes.has(number))) return;
  const bytes = Buffer.from(indexes.map(number => receivedBytes.get(number)!));
  const ssidStart = HEADER_SIZE + bytes[1]!;
  const ssid = bytes.subarray(ssidStart, total);
  // One byte is the XOR of all others, so the XOR of all bytes must be 0.
  const isXorValid = bytes.subarray(0, total).reduce((xor, byte) => xor ^ byte) === 0;
  const areChecksumsValid =
    calculateChecksum(ssid) === bytes[2] && calculateChecksum(bytes.subarray(total)) === bytes[3];
  if (ssidStart > total || !isXorValid || !areChecksumsValid) return;
  const phone = bytes.subarray(5, HEADER_SIZE).join('.');
  return { ssid: ssid.toString(), password: bytes.subarray(HEADER_SIZE, ssidStart).toString(), phone, total };
}

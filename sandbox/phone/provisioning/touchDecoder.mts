/**
 * Decodes the Wi-Fi credentials of Touch setup. A new module isn't connected to the network yet, so it can't read the
 * phone's datagrams. The module only sees the length of each datagram. The app therefore encodes the credentials in
 * these lengths.
 */

export interface Credentials {
  ssid: string;
  password: string;
  /** The IP address of the phone, to which the module sends its answer. */
  phone: string;
  /**
   * The length of the header, the password and the network name together, in bytes. The module's answer contains this
   * number.
   */
  total: number;
}

/** Before the credentials, the app sends datagrams of these lengths. */
const GUIDE_LENGTHS = '515,514,513,512';
/** The app adds this number to each encoded value. */
const LENGTH_OFFSET = 40;
/** The length of the part before the password, in bytes. */
const HEADER_SIZE = 9;

function calculateCrc8(bytes: Iterable<number>) {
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
  return checksum === calculateCrc8([byte, index]) ? { index, byte } : undefined;
}

/**
 * Returns a function that you call with the length of each datagram. It returns the credentials as soon as they are
 * complete, and otherwise `undefined`.
 */
export function createTouchDecoder() {
  let lastLengths: number[] = [];
  /** The decoded bytes by their index. `undefined` until the guide lengths have arrived. */
  let bytes: Map<number, number> | undefined;

  return (length: number): Credentials | undefined => {
    // Skip a datagram with the same length as the previous one, because datagrams can arrive twice. If the last length
    // of a byte and the first length of the next byte are equal, the decoder uses the same datagram for both bytes.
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

/**
 * Returns the credentials as soon as all bytes have arrived and are valid. The bytes are the header, the password, the
 * network name and the six bytes of the router's address. The header consists of `total`, the length of the password,
 * checksums of the network name and of the router's address, an XOR, and the IP address of the phone.
 */
function assembleCredentials(receivedBytes: Map<number, number>): Credentials | undefined {
  const total = receivedBytes.get(0) ?? 0;
  const indexes = Array.from({ length: total + 6 }, (_, number) => number);
  if (total < HEADER_SIZE || !indexes.every(number => receivedBytes.has(number))) return;
  const bytes = Buffer.from(indexes.map(number => receivedBytes.get(number)!));
  const ssidStart = HEADER_SIZE + bytes[1]!;
  const ssid = bytes.subarray(ssidStart, total);
  // One byte of the header is the XOR of all other bytes, so the XOR of all bytes must be 0.
  const isXorValid = bytes.subarray(0, total).reduce((xor, byte) => xor ^ byte) === 0;
  const areChecksumsValid = calculateCrc8(ssid) === bytes[2] && calculateCrc8(bytes.subarray(total)) === bytes[3];
  if (ssidStart > total || !isXorValid || !areChecksumsValid) return;
  const phone = bytes.subarray(5, HEADER_SIZE).join('.');
  return { ssid: ssid.toString(), password: bytes.subarray(HEADER_SIZE, ssidStart).toString(), phone, total };
}

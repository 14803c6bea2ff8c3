export function joinBytes(parts: readonly ArrayLike<number>[]): Uint8Array<ArrayBuffer> {
  const joined = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let offset = 0;
  for (const part of parts) {
    joined.set(part, offset);
    offset += part.length;
  }
  return joined;
}

/** Returns the bytes of a text that consists of hexadecimal digits. Ignores whitespace. */
export function parseHex(hex: string): number[] {
  const digitPairs = hex.replace(/\s/g, '').match(/..?/g) ?? [];
  return digitPairs.map(pair => parseInt(pair, 16));
}

/** Returns two lower-case digits for each value. Only the lowest eight bits of a value count. */
export const formatHex = (bytes: Iterable<number>): string =>
  Array.from(bytes, byte => (byte & 255).toString(16).padStart(2, '0')).join('');

/** The phone's secure storage. It accepts only short values, so long texts are split into pieces. */
import * as SecureStore from 'expo-secure-store';

import type { KeyValue } from './keyValue';

// The length of the pieces in which a value is stored, in characters. The store accepts 2,048 bytes, and one character
// can take three.
const maxPieceLength = 600;
const pieceKey = (key: string, n: number) => (n ? `${key}.${n}` : key);

/** The first piece starts with the number of pieces. */
const parsePieceCount = (first: string | null) => (first === null ? 0 : parseInt(first, 10) || 0);

export const secrets = {
  async get(key) {
    const first = await SecureStore.getItemAsync(key);
    if (first === null) return null;
    let text = first.slice(first.indexOf(':') + 1);
    for (let n = 1; n < parsePieceCount(first); n++) text += (await SecureStore.getItemAsync(pieceKey(key, n))) ?? '';
    return text;
  },
  async set(key, value) {
    const oldPieceCount = parsePieceCount(await SecureStore.getItemAsync(key));
    const pieceCount = Math.max(1, Math.ceil(value.length / maxPieceLength));
    // Write the first piece last. If writing is interrupted before, the old number of pieces is still stored.
    for (let n = pieceCount - 1; n >= 0; n--)
      await SecureStore.setItemAsync(
        pieceKey(key, n),
        (n ? '' : `${pieceCount}:`) + value.slice(n * maxPieceLength, (n + 1) * maxPieceLength),
      );
    for (let n = pieceCount; n < oldPieceCount; n++) await SecureStore.deleteItemAsync(pieceKey(key, n));
  },
  async remove(key) {
    const pieceCount = parsePieceCount(await SecureStore.getItemAsync(key));
    for (let n = 0; n < Math.max(1, pieceCount); n++) await SecureStore.deleteItemAsync(pieceKey(key, n));
  },
} satisfies KeyValue;

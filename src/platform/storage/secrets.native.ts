/** The phone's secure store. It takes short values only, so a long text lies in several pieces. */
import * as SecureStore from 'expo-secure-store';

import type { KeyValue } from './keyValue';

// Well below the store's 2,048 bytes even when every character takes three.
const longest = 600;
const piece = (key: string, n: number) => (n ? `${key}.${n}` : key);

/** The first piece begins with how many there are. */
const count = (first: string | null) => (first === null ? 0 : parseInt(first, 10) || 0);

export const secrets = {
  async get(key) {
    const first = await SecureStore.getItemAsync(key);
    if (first === null) return null;
    let text = first.slice(first.indexOf(':') + 1);
    for (let n = 1; n < count(first); n++) text += (await SecureStore.getItemAsync(piece(key, n))) ?? '';
    return text;
  },
  async set(key, value) {
    const before = count(await SecureStore.getItemAsync(key));
    const now = Math.max(1, Math.ceil(value.length / longest));
    // The first piece last: a write that breaks off leaves the old count with it.
    for (let n = now - 1; n >= 0; n--)
      await SecureStore.setItemAsync(piece(key, n), (n ? '' : `${now}:`) + value.slice(n * longest, (n + 1) * longest));
    for (let n = now; n < before; n++) await SecureStore.deleteItemAsync(piece(key, n));
  },
  async remove(key) {
    const pieces = count(await SecureStore.getItemAsync(key));
    for (let n = 0; n < Math.max(1, pieces); n++) await SecureStore.deleteItemAsync(piece(key, n));
  },
} satisfies KeyValue;

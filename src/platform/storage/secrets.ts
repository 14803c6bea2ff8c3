/**
 * The phone's secure store, as a browser can play it: texts enciphered under a key that no script can read out, which
 * the browser keeps in IndexedDB.
 */
import type { KeyValue } from './keyValue';

let opening: Promise<CryptoKey> | undefined;

const done = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.addEventListener('success', () => resolve(request.result));
    request.addEventListener('error', () => reject(request.error ?? new Error('IndexedDB')));
  });

async function loadKey(): Promise<CryptoKey> {
  const fresh = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
  const open = indexedDB.open('secrets', 1);
  open.addEventListener('upgradeneeded', () => open.result.createObjectStore('keys'));
  const db = await done(open);
  // One transaction for both, so that two tabs that start together agree on one key.
  const keys = db.transaction('keys', 'readwrite').objectStore('keys');
  const known = (await done(keys.get('key'))) as CryptoKey | undefined;
  if (!known) await done(keys.put(fresh, 'key'));
  db.close();
  return known ?? fresh;
}
const key = () =>
  (opening ??= loadKey().catch(error => {
    opening = undefined;
    throw error;
  }));

const place = (name: string) => `secret.${name}`;
const toText = (bytes: Uint8Array) => btoa(Array.from(bytes, b => String.fromCharCode(b)).join(''));
const toBytes = (text: string) => Uint8Array.from(atob(text), c => c.charCodeAt(0));

export const secrets = {
  async get(name) {
    const stored = localStorage.getItem(place(name));
    if (stored === null) return null;
    const bytes = toBytes(stored);
    const text = await crypto.subtle.decrypt({ name: 'AES-GCM', iv: bytes.slice(0, 12) }, await key(), bytes.slice(12));
    return new TextDecoder().decode(text);
  },
  async set(name, value) {
    const iv = crypto.getRandomValues(new Uint8Array(12));
    const text = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, await key(), new TextEncoder().encode(value));
    localStorage.setItem(place(name), toText(new Uint8Array([...iv, ...new Uint8Array(text)])));
  },
  remove: async name => localStorage.removeItem(place(name)),
} satisfies KeyValue;

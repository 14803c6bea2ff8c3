/**
 * The phone's secure store, as a browser can play it: texts enciphered under a key that no script can read out, which
 * the browser keeps in IndexedDB.
 */
import type { KeyValue } from './keyValue';

let keyPromise: Promise<CryptoKey> | undefined;

const waitForRequest = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.addEventListener('success', () => resolve(request.result));
    request.addEventListener('error', () => reject(request.error ?? new Error('IndexedDB')));
  });

async function loadOrCreateKey(): Promise<CryptoKey> {
  const newKey = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
  const openRequest = indexedDB.open('secrets', 1);
  openRequest.addEventListener('upgradeneeded', () => openRequest.result.createObjectStore('keys'));
  const db = await waitForRequest(openRequest);
  // One transaction for both, so that two tabs that start together agree on one key.
  const keys = db.transaction('keys', 'readwrite').objectStore('keys');
  const storedKey = (await waitForRequest(keys.get('key'))) as CryptoKey | undefined;
  if (!storedKey) await waitForRequest(keys.put(newKey, 'key'));
  db.close();
  return storedKey ?? newKey;
}
const getKey = () =>
  (keyPromise ??= loadOrCreateKey().catch(error => {
    keyPromise = undefined;
    throw error;
  }));

const storageKey = (name: string) => `secret.${name}`;
const toText = (bytes: Uint8Array) => btoa(Array.from(bytes, b => String.fromCharCode(b)).join(''));
const toBytes = (text: string) => Uint8Array.from(atob(text), c => c.charCodeAt(0));

export const secrets = {
  async get(name) {
    const stored = localStorage.getItem(storageKey(name));
    if (stored === null) return null;
    const bytes = toBytes(stored);
    const text = await crypto.subtle.decrypt(
      { name: 'AES-GCM', iv: bytes.slice(0, 12) },
      await getKey(),
      bytes.slice(12),
    );
    return new TextDecoder().decode(text);
  },
  async set(name, value) {
    const iv = crypto.getRandomValues(new Uint8Array(12));
    const text = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, await getKey(), new TextEncoder().encode(value));
    localStorage.setItem(storageKey(name), toText(new Uint8Array([...iv, ...new Uint8Array(text)])));
  },
  remove: async name => localStorage.removeItem(storageKey(name)),
} satisfies KeyValue;

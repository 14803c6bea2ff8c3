/**
 * Secure storage for browsers. Texts are encrypted with a key that the browser keeps in IndexedDB and that no script
 * can read.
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
  // Read and write in one transaction, so that two tabs that start at the same time use the same key.
  const keys = db.transaction('keys', 'readwrite').objectStore('keys');
  const storedKey = (await waitForRequest(keys.get('key'))) as CryptoKey | undefined;
  if (!storedKey) await waitForRequest(keys.put(newKey, 'key'));
  db.close();
  return storedKey ?? newKey;
}
function getKey(): Promise<CryptoKey> {
  keyPromise ??= loadOrCreateKey().catch(error => {
    keyPromise = undefined;
    throw error;
  });
  return keyPromise;
}

const storageKey = (name: string) => `secret.${name}`;
const encodeBase64 = (bytes: Uint8Array) => btoa(Array.from(bytes, b => String.fromCharCode(b)).join(''));
const decodeBase64 = (text: string) => Uint8Array.from(atob(text), c => c.charCodeAt(0));

export const secrets = {
  async get(name) {
    const stored = localStorage.getItem(storageKey(name));
    if (stored === null) return null;
    const bytes = decodeBase64(stored);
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
    localStorage.setItem(storageKey(name), encodeBase64(new Uint8Array([...iv, ...new Uint8Array(text)])));
  },
  remove: async name => localStorage.removeItem(storageKey(name)),
} satisfies KeyValue;

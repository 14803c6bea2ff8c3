/** What outlives the process: records with an expiry, in one key space that all areas share. */
import { keyValue } from '../platform/storage/keyValue';
import { secrets } from '../platform/storage/secrets';
import { pause } from '../platform/timers';

const day = 86_400_000;
/** What is meant to stay is saved for 10,000 days. */
export const noExpiry = 10_000 * day;

/** Logins and Wi-Fi passwords lie in the phone's secure store, whichever area asks. */
const secretKeys = new Set(['submitLogin', 'lastLoginUser', 'wifiPasswordHistory']);
const storeFor = (key: string) => (secretKeys.has(key) ? secrets : keyValue);

interface StoredRecord {
  data: unknown;
  /** Unix milliseconds; null never expires. */
  until: number | null;
}

class StorageError extends Error {
  constructor(
    override readonly name: 'NotFoundError' | 'ExpiredError',
    key: string,
  ) {
    super(key);
  }
}

/** Writes of one key follow each other, and a read waits for the write before it. */
const pendingWrites = new Map<string, Promise<void>>();
function queueWrite(key: string, write: () => Promise<void>): Promise<void> {
  const result = (pendingWrites.get(key) ?? Promise.resolve()).then(write, write);
  const queued = result
    .catch((error: unknown) => console.error(`storage ${key}`, error))
    .then(() => void (pendingWrites.get(key) === queued && pendingWrites.delete(key)));
  pendingWrites.set(key, queued);
  return result;
}

/** In ms. A store that is locked for a moment would make a list look empty, and a user signed out. */
const retryDelays = [100, 400];
async function withRetries<T>(read: () => Promise<T>): Promise<T> {
  for (const ms of retryDelays)
    try {
      return await read();
    } catch {
      await pause(ms);
    }
  return read();
}

class StorageArea {
  private readonly cache = new Map<string, string>();

  constructor(
    private readonly defaultExpiry: number | null,
    private readonly usesCache = true,
  ) {}

  /** `expires` in ms from now; null never, left out the area's own. Callers need not wait. */
  save({ key, data, expires = this.defaultExpiry }: { key: string; data: unknown; expires?: number | null }) {
    const text = JSON.stringify({ data, until: expires === null ? null : Date.now() + expires } satisfies StoredRecord);
    if (this.usesCache) this.cache.set(key, text);
    const saved = queueWrite(key, () => storeFor(key).set(key, text));
    saved.catch(() => undefined); // logged above; a caller that waits hears of it all the same
    return saved;
  }

  /** Fails with the name "NotFoundError" or "ExpiredError"; an expired record stays until it is removed. */
  async load<T = unknown>({ key }: { key: string }): Promise<T> {
    const text = await withRetries(() => this.read(key));
    if (text === null) throw new StorageError('NotFoundError', key);
    const stored = JSON.parse(text) as StoredRecord;
    if (stored.until !== null && stored.until < Date.now()) throw new StorageError('ExpiredError', key);
    if (this.usesCache) this.cache.set(key, text);
    return stored.data as T;
  }

  private async read(key: string): Promise<string | null> {
    await pendingWrites.get(key);
    return this.cache.get(key) ?? storeFor(key).get(key);
  }

  remove({ key }: { key: string }): Promise<void> {
    for (const area of allAreas) area.cache.delete(key);
    const removed = queueWrite(key, () => storeFor(key).remove(key));
    removed.catch(() => undefined);
    return removed;
  }
}

/** The login record. */
export const storage = new StorageArea(day);
export const userLangStorageDB = new StorageArea(day);
/** Consent to the legal pages, per app version. */
export const yinSiStorageDB = new StorageArea(null);
export const userLoginStorageDB = new StorageArea(day);
export const wifiPasswordStorageDB = new StorageArea(day);
/** The selected device category. */
export const userXuanZhongFenLeiStorageDB = new StorageArea(day);
export const userBlueDevicesStorageDB = new StorageArea(day);
/** Chats of paired clocks. */
export const userMessageStorageDB = new StorageArea(day);
export const citySearchStorage = new StorageArea(null, false);
export const tempLogStorage = new StorageArea(14 * day, false);
/** Cached chart data of thermostats. */
export const wenDuData01Storage = new StorageArea(day);

const allAreas = [
  storage,
  userLangStorageDB,
  yinSiStorageDB,
  userLoginStorageDB,
  wifiPasswordStorageDB,
  userXuanZhongFenLeiStorageDB,
  userBlueDevicesStorageDB,
  userMessageStorageDB,
  citySearchStorage,
  tempLogStorage,
  wenDuData01Storage,
];

/** What lies under a key: a value, or none that can be read. An expired one is removed, and gives nothing at all. */
export async function loadValue(area: StorageArea, key: string): Promise<{ value?: unknown } | undefined> {
  try {
    return { value: await area.load({ key }) };
  } catch (error) {
    const { name } = error as Error;
    if (name !== 'ExpiredError') return {};
    await area.remove({ key }).catch(() => undefined);
    return undefined;
  }
}

/**
 * A list that is to be changed and written back. Only a missing or expired one is empty; one that can't be read gives
 * nothing, for what it holds would be lost.
 */
export async function loadStoredList(area: StorageArea, key: string): Promise<unknown[] | undefined> {
  try {
    const stored = await area.load({ key });
    return Array.isArray(stored) ? stored : [];
  } catch (error) {
    const { name } = error as Error;
    if (name === 'ExpiredError') void area.remove({ key });
    return name === 'ExpiredError' || name === 'NotFoundError' ? [] : undefined;
  }
}

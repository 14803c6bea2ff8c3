/**
 * Stores data permanently on the phone, in entries that can expire.
 *
 * Each `StorageArea` is for one kind of data. But most areas share one store and its keys, so an entry can also be
 * loaded from another area. Only the two areas with `copiedKeyValue` use another store, which is copied to the user's
 * next phone.
 */
import { copiedKeyValue, keyValue, type KeyValue, runOnFirstStart } from '../platform/storage/keyValue';
import { secrets } from '../platform/storage/secrets';
import { pause } from '../platform/timers';

/** For data that should stay: 10,000 days, in ms. */
export const noExpiry = 10_000 * 86_400_000;

/**
 * The keys of logins and Wi-Fi passwords. These entries are kept in the phone's secure store, whichever
 * `StorageArea` saves them.
 */
const secretKeys = new Set(['submitLogin', 'lastLoginUser', 'wifiPasswordHistory']);

interface StoredRecord {
  data: unknown;
  /** When the entry expires, in Unix milliseconds. With `null`, it never expires. */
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

/**
 * The last write to each key. Writes to the same key run one after the other, and a read waits for the earlier writes.
 */
const pendingWrites = new Map<string, Promise<void>>();
/**
 * Runs `write` after all earlier writes to the same key. If it fails, the error is logged and the returned promise
 * rejects. Callers may ignore the promise.
 */
function queueWrite(key: string, write: () => Promise<void>): Promise<void> {
  const previousWrite = pendingWrites.get(key) ?? Promise.resolve();
  const result = previousWrite.then(write);
  const removeFromQueue = () => {
    const isLastWrite = pendingWrites.get(key) === settledWrite;
    if (isLastWrite) pendingWrites.delete(key);
  };
  const settledWrite = result.catch((error: unknown) => console.error(`storage ${key}`, error)).then(removeFromQueue);
  pendingWrites.set(key, settledWrite);
  return result;
}

/**
 * The pauses before the store is read again after an error, in ms. The store can be locked for a moment. Without
 * another attempt, a list would look empty or the user signed out.
 */
const retryDelays = [100, 400];
async function readWithRetries<T>(read: () => Promise<T>): Promise<T> {
  for (const ms of retryDelays)
    try {
      return await read();
    } catch {
      await pause(ms);
    }
  return read();
}

const removeSecrets = () => Promise.all(Array.from(secretKeys, key => secrets.remove(key)));
let secretsRemoval: Promise<unknown> | undefined;
/**
 * Removes the logins and passwords of an earlier installation when the app starts for the first time: iPhones keep
 * the secure store when the user deletes the app, and the new installation must not be signed in. If the database
 * can't be read, nothing is removed, because a user may be signed in. Further calls only return the first call's
 * promise.
 */
function removeSecretsOfOldInstallation(): Promise<unknown> {
  secretsRemoval ??= readWithRetries(() => runOnFirstStart(removeSecrets)).catch((error: unknown) =>
    console.error('storage', error),
  );
  return secretsRemoval;
}

const allAreas: StorageArea[] = [];

class StorageArea {
  private readonly cache = new Map<string, string>();

  constructor(
    private readonly usesCache = true,
    private readonly store: KeyValue = keyValue,
  ) {
    allAreas.push(this);
  }

  private async openStore(key: string): Promise<KeyValue> {
    await removeSecretsOfOldInstallation();
    return secretKeys.has(key) ? secrets : this.store;
  }

  /**
   * `expires` is in ms from now. With `null`, the entry never expires. Callers don't have to wait for the result,
   * because errors are logged.
   */
  save({ key, data, expires }: { key: string; data: unknown; expires: number | null }) {
    const text = JSON.stringify({ data, until: expires === null ? null : Date.now() + expires } satisfies StoredRecord);
    if (this.usesCache) this.cache.set(key, text);
    return queueWrite(key, async () => (await this.openStore(key)).set(key, text));
  }

  /**
   * Rejects with an error named "NotFoundError" or "ExpiredError". Expired entries stay stored until they are removed.
   */
  async load<T = unknown>({ key }: { key: string }): Promise<T> {
    const text = await readWithRetries(() => this.read(key));
    if (text === null) throw new StorageError('NotFoundError', key);
    const stored = JSON.parse(text) as StoredRecord;
    if (stored.until !== null && stored.until < Date.now()) throw new StorageError('ExpiredError', key);
    if (this.usesCache) this.cache.set(key, text);
    return stored.data as T;
  }

  private async read(key: string): Promise<string | null> {
    await pendingWrites.get(key);
    return this.cache.get(key) ?? (await this.openStore(key)).get(key);
  }

  remove({ key }: { key: string }): Promise<void> {
    // Another area may have cached the same entry.
    for (const area of allAreas) area.cache.delete(key);
    return queueWrite(key, async () => (await this.openStore(key)).remove(key));
  }
}

/** The login of the account that is signed in. Removed when the user signs out. */
export const storage = new StorageArea();
/** The language that the user has chosen. */
export const userLangStorageDB = new StorageArea();
/** Privacy (yin si): whether the user has agreed to the privacy policy, for each app version. */
export const yinSiStorageDB = new StorageArea();
/**
 * The login of the last user who signed in on this phone. It stays after signing out, so that the sign-in screen can
 * fill in the account.
 */
export const userLoginStorageDB = new StorageArea();
export const wifiPasswordStorageDB = new StorageArea();
/** The device category that the user has selected. */
export const userXuanZhongFenLeiStorageDB = new StorageArea();
/** The Bluetooth speakers that were added on this phone. */
export const userBlueDevicesStorageDB = new StorageArea(true, copiedKeyValue);
/** The chats between weather clocks. */
export const userMessageStorageDB = new StorageArea(true, copiedKeyValue);
/** The cities that the user has chosen in the city picker. */
export const citySearchStorage = new StorageArea(false);
export const tempLogStorage = new StorageArea(false);
/** Temperature data (wen du): cached charts of thermostats. */
export const wenDuData01Storage = new StorageArea();

interface LoadedValue<T> {
  /** `undefined` if the entry has expired, is missing or can't be read. */
  value?: T;
  isExpired?: boolean;
}

/** Loads an entry, and removes it if it has expired. */
export async function loadValue<T = unknown>(area: StorageArea, key: string): Promise<LoadedValue<T>> {
  try {
    return { value: await area.load<T>({ key }) };
  } catch (error) {
    const isExpired = (error as Error).name === 'ExpiredError';
    if (isExpired) void area.remove({ key });
    return { isExpired };
  }
}

/**
 * Loads a list that the caller wants to change and save again. Returns an empty list if it is missing or expired, and
 * `undefined` if it can't be read. After `undefined`, don't save a new list: it would replace the stored entries.
 */
export async function loadStoredList(area: StorageArea, key: string): Promise<unknown[] | undefined> {
  try {
    const stored = await area.load({ key });
    return Array.isArray(stored) ? stored : [];
  } catch (error) {
    const { name } = error as Error;
    if (name === 'NotFoundError') return [];
    if (name !== 'ExpiredError') return undefined;
    void area.remove({ key });
    return [];
  }
}

/** Persistent storage for texts, in databases of its own. */
import type { KeyValue, RunOnFirstStart } from './keyValue';
import { openDatabase, type SqlDatabase } from './openDatabase';

type FirstStartTask = Parameters<RunOnFirstStart>[0];

function createKeyValue(file: string) {
  let databasePromise: Promise<SqlDatabase> | undefined;

  async function prepareDatabase(firstStartTask?: FirstStartTask): Promise<SqlDatabase> {
    const database = await openDatabase(file);
    const tables = await database.all("SELECT name FROM sqlite_master WHERE name = 'texts'");
    // Create the table last: if `firstStartTask` is interrupted, it runs again at the next start.
    if (!tables.length) await firstStartTask?.();
    await database.run('CREATE TABLE IF NOT EXISTS texts (key TEXT PRIMARY KEY, value TEXT NOT NULL)');
    return database;
  }

  function getDatabase(firstStartTask?: FirstStartTask): Promise<SqlDatabase> {
    databasePromise ??= prepareDatabase(firstStartTask).catch((error: unknown) => {
      databasePromise = undefined;
      throw error;
    });
    return databasePromise;
  }

  const store = {
    async get(key) {
      const [row] = await (await getDatabase()).all<{ value: string }>('SELECT value FROM texts WHERE key = ?', [key]);
      return row?.value ?? null;
    },
    async set(key, value) {
      await (await getDatabase()).run('INSERT OR REPLACE INTO texts VALUES (?, ?)', [key, value]);
    },
    async remove(key) {
      await (await getDatabase()).run('DELETE FROM texts WHERE key = ?', [key]);
    },
  } satisfies KeyValue;
  return { store, getDatabase };
}

const { store, getDatabase } = createKeyValue('keyValue.db');
export const keyValue = store;

/** Every start of the app creates this database, so it is missing only after a new installation. */
export const runOnFirstStart: RunOnFirstStart = getDatabase;

// The name "copied.db" is also in `app.config.js`, which tells Android to copy this file to the next phone.
const { store: copiedStore } = createKeyValue('copied.db');
export const copiedKeyValue = {
  // Up to version 2.2.23, these texts were in `keyValue`.
  get: async key => (await copiedStore.get(key)) ?? keyValue.get(key),
  set: copiedStore.set,
  async remove(key) {
    await keyValue.remove(key);
    await copiedStore.remove(key);
  },
} satisfies KeyValue;

/** Persistent storage for texts, in a database of its own. */
import type { KeyValue } from './keyValue';
import { openDatabase, type SqlDatabase } from './openDatabase';

let databasePromise: Promise<SqlDatabase> | undefined;

async function prepareDatabase(): Promise<SqlDatabase> {
  const database = await openDatabase('keyValue.db');
  await database.run('CREATE TABLE IF NOT EXISTS texts (key TEXT PRIMARY KEY, value TEXT NOT NULL)');
  return database;
}

function getDatabase(): Promise<SqlDatabase> {
  databasePromise ??= prepareDatabase().catch((error: unknown) => {
    databasePromise = undefined;
    throw error;
  });
  return databasePromise;
}

export const keyValue = {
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

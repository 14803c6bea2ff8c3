/** The persistent texts of the app, in a database of their own. */
import type { KeyValue } from './keyValue';
import { openDatabase, type SqlDatabase } from './sql';

let opening: Promise<SqlDatabase> | undefined;
const open = () =>
  (opening ??= openDatabase('keyValue.db')
    .then(async database => {
      await database.run('CREATE TABLE IF NOT EXISTS texts (key TEXT PRIMARY KEY, value TEXT NOT NULL)');
      return database;
    })
    .catch((error: unknown) => {
      opening = undefined;
      throw error;
    }));

export const keyValue = {
  async get(key) {
    const [row] = await (await open()).all<{ value: string }>('SELECT value FROM texts WHERE key = ?', [key]);
    return row?.value ?? null;
  },
  async set(key, value) {
    await (await open()).run('INSERT OR REPLACE INTO texts VALUES (?, ?)', [key, value]);
  },
  async remove(key) {
    await (await open()).run('DELETE FROM texts WHERE key = ?', [key]);
  },
} satisfies KeyValue;

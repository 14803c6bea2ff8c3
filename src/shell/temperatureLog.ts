/**
 * A database on the phone with the temperatures and humidities from the cloud, so that charts are shown immediately.
 */
import { openDatabase, type OpenDatabase, type SqlDatabase } from '../platform/storage/openDatabase';

/** A measured value. It is stored under the topic "WSD" (temperature) or "SD" (humidity). */
export interface Sample {
  /** The local date and time, in any format. */
  time: string;
  dataValue: number;
  /** When the value was measured, in Unix seconds. */
  timeStemp: number;
}
export interface SampleRow {
  time: string;
  data_value: number;
  time_stemp: number;
}

/**
 * A write-ahead log (WAL) makes many small writes fast, and nothing breaks if the app is closed during a write. The
 * exclusive lock must come first: without it, WAL needs shared memory, which SQLite doesn't have in browsers.
 */
const pragmas = ['PRAGMA locking_mode = EXCLUSIVE', 'PRAGMA journal_mode = WAL', 'PRAGMA synchronous = NORMAL'];

/**
 * Create the tables. The statements run in this order before the first use. They also remove duplicate samples, which
 * older versions of the app stored.
 */
const schemaStatements = [
  `CREATE TABLE IF NOT EXISTS temperature_log (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    device_business_id TEXT NOT NULL,
    topic TEXT NOT NULL DEFAULT 'WSD',
    time TEXT NOT NULL,
    data_value REAL NOT NULL,
    time_stemp INTEGER NOT NULL,
    created_at INTEGER NOT NULL DEFAULT (strftime('%s','now'))
  )`,
  'DROP INDEX IF EXISTS idx_device_time',
  'DROP INDEX IF EXISTS idx_device_topic_time',
  `DELETE FROM temperature_log WHERE id NOT IN
    (SELECT MIN(id) FROM temperature_log GROUP BY device_business_id, topic, time_stemp)`,
  `CREATE UNIQUE INDEX IF NOT EXISTS idx_device_topic_time
    ON temperature_log (device_business_id, topic, time_stemp)`,
  `CREATE TABLE IF NOT EXISTS device_prefs (
    device_business_id TEXT PRIMARY KEY,
    selected_date_range TEXT NOT NULL DEFAULT '24h',
    updated_at INTEGER NOT NULL DEFAULT (strftime('%s','now'))
  )`,
];

/** Inserts a whole batch at once, which is fast, and stores either all samples or none. */
const insertStatement = `INSERT OR REPLACE INTO temperature_log (device_business_id, topic, time, data_value, time_stemp)
  SELECT ?, ?, value ->> 0, value ->> 1, value ->> 2 FROM json_each(?)`;

const selectInRange = `SELECT time, data_value, time_stemp FROM temperature_log
  WHERE device_business_id = ? AND time_stemp BETWEEN ? AND ?`;

const isReadable = (row: SampleRow) => typeof row.data_value === 'number' && typeof row.time_stemp === 'number';

class DatabaseUnavailableError extends Error {}

export function createTemperatureLog(open: OpenDatabase) {
  let databasePromise: Promise<SqlDatabase> | undefined;
  let hasLoggedFailure = false;
  let lastOperation: Promise<unknown> = Promise.resolve();

  /**
   * Opens the database once. If that fails, the next use tries again: another browser tab may have locked the database.
   */
  function getDatabase(): Promise<SqlDatabase> {
    databasePromise ??= prepareDatabase().catch((error: unknown) => {
      databasePromise = undefined;
      if (!hasLoggedFailure) console.error('Database error', error);
      hasLoggedFailure = true;
      throw new DatabaseUnavailableError('no database');
    });
    return databasePromise;
  }

  async function prepareDatabase(): Promise<SqlDatabase> {
    const db = await open('Velmorax.db');
    for (const pragma of pragmas) await db.all(pragma);
    console.log('Database opened');
    return db;
  }

  let hasTriedSchema = false;
  async function applySchema(db: SqlDatabase): Promise<void> {
    hasTriedSchema = true;
    for (const statement of schemaStatements) await db.run(statement);
  }

  /** Runs the operations one after the other, so that their statements don't mix. */
  function queueOperation<T>(operation: (db: SqlDatabase) => Promise<T>): Promise<T> {
    const result = lastOperation.then(async () => operation(await getDatabase()));
    lastOperation = result.catch(() => undefined);
    return result;
  }

  /**
   * Applies the schema before the first operation, so that the start of the app doesn't wait for the database. If that
   * fails, the operation runs anyway, because the tables may exist already.
   */
  const runWithSchema = <T>(operation: (db: SqlDatabase) => Promise<T>): Promise<T> =>
    queueOperation(async db => {
      if (!hasTriedSchema) await applySchema(db).catch((error: unknown) => console.error('DB init error', error));
      return operation(db);
    });

  /** Logs a failed operation. If the database can't be opened, `getDatabase` has already logged that. */
  const logError = (operationName: string, error: unknown) => {
    if (!(error instanceof DatabaseUnavailableError)) console.error(operationName, error);
  };

  async function querySamples(
    orderClause: string,
    device: string,
    topic: string | undefined,
    from: number,
    to: number,
  ) {
    try {
      const topicCondition = topic ? ' AND topic = ?' : '';
      const statement = `${selectInRange}${topicCondition} ORDER BY time_stemp ${orderClause}`;
      const values = topic ? [device, from, to, topic] : [device, from, to];
      const rows = await runWithSchema(db => db.all<SampleRow>(statement, values));
      const readableRows = rows.filter(isReadable);
      if (readableRows.length < rows.length)
        console.warn(`dropped ${rows.length - readableRows.length} unreadable samples`);
      return readableRows;
    } catch (error) {
      logError('queryTemperatureByRange error', error);
      return [];
    }
  }

  return {
    /** Replaces samples with the same device, topic and second. If it rejects, no sample was stored. */
    async batchInsertTemperature(device: string, topic: string, samples: readonly Sample[]): Promise<true> {
      const rows = JSON.stringify(samples.map(sample => [sample.time, sample.dataValue, sample.timeStemp]));
      try {
        await runWithSchema(db => db.run(insertStatement, [device, topic, rows]));
        return true;
      } catch (error) {
        logError('batchInsertTemperature error', error);
        throw error;
      }
    },

    /**
     * Returns the samples of a device in a range of time, oldest first. Both ends are included. Without a topic,
     * returns temperatures and humidities.
     */
    queryTemperatureByRange: (device: string, topic: string | undefined, from: number, to: number) =>
      querySamples('', device, topic, from, to),

    /** Returns a list with only the latest sample in the range, or an empty list. */
    queryTemperatureByRangeLastOne: (device: string, topic: string, from: number, to: number) =>
      querySamples('DESC LIMIT 1', device, topic, from, to),

    async getLatestTimestamp(device: string): Promise<number> {
      try {
        const statement = 'SELECT MAX(time_stemp) AS latest FROM temperature_log WHERE device_business_id = ?';
        const [row] = await runWithSchema(db => db.all<{ latest: number | null }>(statement, [device]));
        return row?.latest ?? 0;
      } catch (error) {
        logError('getLatestTimestamp error', error);
        return 0;
      }
    },

    async deleteOldRecords(device: string, before: number): Promise<void> {
      try {
        const statement = 'DELETE FROM temperature_log WHERE device_business_id = ? AND time_stemp < ?';
        await runWithSchema(db => db.run(statement, [device, before]));
      } catch (error) {
        logError('deleteOldRecords error', error);
      }
    },

    async saveSelectedDateRange(device: string, range: string): Promise<void> {
      try {
        const statement = 'INSERT OR REPLACE INTO device_prefs (device_business_id, selected_date_range) VALUES (?, ?)';
        await runWithSchema(db => db.run(statement, [device, range]));
      } catch (error) {
        logError('saveSelectedDateRange error', error);
      }
    },

    async getSelectedDateRange(device: string): Promise<string | undefined> {
      try {
        const statement = 'SELECT selected_date_range AS range FROM device_prefs WHERE device_business_id = ?';
        const [row] = await runWithSchema(db => db.all<{ range: string }>(statement, [device]));
        return row?.range ?? '24h';
      } catch (error) {
        logError('getSelectedDateRange error', error);
        return undefined;
      }
    },
  };
}

export const TemperatureLogDb = createTemperatureLog(openDatabase);

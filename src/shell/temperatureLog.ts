/** What the phone remembers of the temperatures and humidities in the cloud, so that charts can be drawn at once. */
import { openDatabase, type OpenDatabase, type SqlDatabase } from '../platform/storage/sql';

/** "WSD" are temperatures, "SD" humidities. */
export interface Sample {
  /** Local date and time, as the writer puts it. */
  time: string;
  dataValue: number;
  /** Unix seconds. */
  timeStemp: number;
}
export interface SampleRow {
  time: string;
  data_value: number;
  time_stemp: number;
}

/**
 * Many small batches are stored at little more than the cost of one, and the end of the app or of a tab in their midst
 * harms nothing. The lock comes first: it spares the shared memory, which browsers don't have.
 */
const settings = ['PRAGMA locking_mode = EXCLUSIVE', 'PRAGMA journal_mode = WAL', 'PRAGMA synchronous = NORMAL'];

/** Run one by one before the log's first use: they also clean a database of an older app, which let one sample stand twice. */
const schema = [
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

/** All rows of a batch in one statement: they are stored together or not at all, and cross to the database's thread once. */
const insert = `INSERT OR REPLACE INTO temperature_log (device_business_id, topic, time, data_value, time_stemp)
  SELECT ?, ?, value ->> 0, value ->> 1, value ->> 2 FROM json_each(?)`;

const inRange = `SELECT time, data_value, time_stemp FROM temperature_log
  WHERE device_business_id = ? AND time_stemp BETWEEN ? AND ?`;

const readable = (row: SampleRow) => typeof row.data_value === 'number' && typeof row.time_stemp === 'number';

class NoDatabase extends Error {}

export function temperatureLog(open: OpenDatabase) {
  let opening: Promise<SqlDatabase> | undefined;
  let complained = false;
  let last: Promise<unknown> = Promise.resolve();

  /** Tried again at the next use: another tab may have held the database, and closed. */
  const database = () =>
    (opening ??= prepare().catch((error: unknown) => {
      opening = undefined;
      if (!complained) console.error('Database error', error);
      complained = true;
      throw new NoDatabase('no database');
    }));

  async function prepare(): Promise<SqlDatabase> {
    const db = await open('Velmorax.db');
    for (const setting of settings) await db.all(setting);
    console.log('Database opened');
    return db;
  }

  let schemaAsked = false;
  async function applySchema(db: SqlDatabase): Promise<void> {
    schemaAsked = true;
    for (const statement of schema) await db.run(statement);
  }

  /** One piece of work after the other, so that none comes between the steps of another. */
  function inTurn<T>(work: (db: SqlDatabase) => Promise<T>): Promise<T> {
    const result = last.then(async () => work(await database()));
    last = result.catch(() => undefined);
    return result;
  }

  /** The first use brings the schema: the start does not wait for a database. Without its index the log still works. */
  const withSchema = <T>(work: (db: SqlDatabase) => Promise<T>): Promise<T> =>
    inTurn(async db => {
      if (!schemaAsked) await applySchema(db).catch((error: unknown) => console.error('DB init error', error));
      return work(db);
    });

  /** One line for each failure, but a missing database has had its own. */
  const log = (where: string, error: unknown) => {
    if (!(error instanceof NoDatabase)) console.error(where, error);
  };

  async function query(order: string, device: string, topic: string | undefined, from: number, to: number) {
    try {
      const values = topic ? [device, from, to, topic] : [device, from, to];
      const rows = await withSchema(db =>
        db.all<SampleRow>(`${inRange}${topic ? ' AND topic = ?' : ''} ORDER BY time_stemp ${order}`, values),
      );
      const good = rows.filter(readable);
      if (good.length < rows.length) console.warn(`dropped ${rows.length - good.length} unreadable samples`);
      return good;
    } catch (error) {
      log('queryTemperatureByRange error', error);
      return [];
    }
  }

  return {
    /** True when every sample is stored; a sample of the same device, topic and second is replaced. Rejects otherwise. */
    async batchInsertTemperature(device: string, topic: string, samples: readonly Sample[]): Promise<true> {
      const rows = JSON.stringify(samples.map(sample => [sample.time, sample.dataValue, sample.timeStemp]));
      try {
        await withSchema(db => db.run(insert, [device, topic, rows]));
        return true;
      } catch (error) {
        log('batchInsertTemperature error', error);
        throw error;
      }
    },

    /** Oldest first, both bounds included; without a topic temperatures and humidities together. */
    queryTemperatureByRange: (device: string, topic: string | undefined, from: number, to: number) =>
      query('', device, topic, from, to),

    /** The newest one, or none. */
    queryTemperatureByRangeLastOne: (device: string, topic: string, from: number, to: number) =>
      query('DESC LIMIT 1', device, topic, from, to),

    async getLatestTimestamp(device: string): Promise<number> {
      try {
        const statement = 'SELECT MAX(time_stemp) AS latest FROM temperature_log WHERE device_business_id = ?';
        const [row] = await withSchema(db => db.all<{ latest: number | null }>(statement, [device]));
        return row?.latest ?? 0;
      } catch (error) {
        log('getLatestTimestamp error', error);
        return 0;
      }
    },

    deleteOldRecords: (device: string, before: number): Promise<void> =>
      withSchema(db =>
        db.run('DELETE FROM temperature_log WHERE device_business_id = ? AND time_stemp < ?', [device, before]),
      ).then(
        () => undefined,
        (error: unknown) => log('deleteOldRecords error', error),
      ),

    saveSelectedDateRange: (device: string, range: string): Promise<void> =>
      withSchema(db =>
        db.run('INSERT OR REPLACE INTO device_prefs (device_business_id, selected_date_range) VALUES (?, ?)', [
          device,
          range,
        ]),
      ).then(
        () => undefined,
        (error: unknown) => log('saveSelectedDateRange error', error),
      ),

    async getSelectedDateRange(device: string): Promise<string | undefined> {
      try {
        const statement = 'SELECT selected_date_range AS range FROM device_prefs WHERE device_business_id = ?';
        const [row] = await withSchema(db => db.all<{ range: string }>(statement, [device]));
        return row?.range ?? '24h';
      } catch (error) {
        log('getSelectedDateRange error', error);
        return undefined;
      }
    },
  };
}

export const TemperatureLogDb = temperatureLog(openDatabase);

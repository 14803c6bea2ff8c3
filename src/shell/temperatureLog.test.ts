import { Database } from 'node-sqlite3-wasm';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { SqlValue } from '../platform/storage/openDatabase';
import { createTemperatureLog } from './temperatureLog';

/** SQLite in memory. */
let db: Database;
const openInMemory = async () => ({
  run: async (statement: string, values: SqlValue[] = []) => db.run(statement, values),
  all: async <Row>(statement: string, values: SqlValue[] = []) => db.all(statement, values) as Row[],
});
const console = { log: vi.fn(), warn: vi.fn(), error: vi.fn() };

beforeEach(() => {
  db = new Database();
  vi.stubGlobal('console', console);
});
afterEach(() => {
  db.close();
  vi.unstubAllGlobals();
  vi.clearAllMocks();
});

const sample = (timeStemp: number, dataValue: number) => ({ time: `at ${timeStemp}`, dataValue, timeStemp });

async function openLog() {
  const log = createTemperatureLog(openInMemory);
  await log.getLatestTimestamp('a');
  return log;
}

test('keeps one sample per second, and finds samples by device, topic and time', async () => {
  const log = await openLog();
  expect(await log.batchInsertTemperature('a', 'WSD', [sample(20, 21.5), sample(10, 23.456), sample(30, -0.1)])).toBe(
    true,
  );
  await log.batchInsertTemperature('a', 'SD', [sample(20, 55)]);
  await log.batchInsertTemperature('b', 'WSD', [sample(20, 1)]);
  await log.batchInsertTemperature('a', 'WSD', [sample(20, 22)]);
  await log.batchInsertTemperature('a', 'WSD', []);

  const row = (time_stemp: number, data_value: number) => ({ time: `at ${time_stemp}`, data_value, time_stemp });
  expect(await log.queryTemperatureByRange('a', 'WSD', 10, 20)).toEqual([row(10, 23.456), row(20, 22)]);
  expect(await log.queryTemperatureByRange('a', 'WSD', 20, 20)).toEqual([row(20, 22)]);
  expect(await log.queryTemperatureByRange('a', undefined, 11, 29)).toHaveLength(2);
  expect(await log.queryTemperatureByRangeLastOne('a', 'WSD', 0, 99)).toEqual([row(30, -0.1)]);
  expect(await log.queryTemperatureByRangeLastOne('a', 'WSD', 31, 99)).toEqual([]);
  expect(await log.getLatestTimestamp('a')).toBe(30);
  expect(await log.getLatestTimestamp('nobody')).toBe(0);
  await log.deleteOldRecords('a', 20);
  expect(await log.queryTemperatureByRange('a', undefined, 0, 99)).toHaveLength(3);

  expect(await log.getSelectedDateRange('a')).toBe('24h');
  await log.saveSelectedDateRange('a', '72h');
  expect(await log.getSelectedDateRange('a')).toBe('72h');
});

test('removes duplicates from the database of an older app version, and keeps everything else', async () => {
  await openLog();
  db.exec(`DROP INDEX idx_device_topic_time;
    CREATE INDEX idx_device_time ON temperature_log (device_business_id, time_stemp);
    INSERT INTO temperature_log (device_business_id, time, data_value, time_stemp)
    VALUES ('a', 'first', 1, 10), ('a', 'second', 2, 10), ('a', 'other', 3, 20), ('a', 'bad', 'no number', 30)`);
  const log = await openLog();
  // The row without a number is left out, with one warning.
  expect((await log.queryTemperatureByRange('a', 'WSD', 0, 99)).map(row => row.time)).toEqual(['first', 'other']);
  expect(console.warn).toHaveBeenCalledOnce();
});

test('stores nothing from a batch that fails, rejects, and keeps working', async () => {
  const log = await openLog();
  await expect(
    log.batchInsertTemperature('a', 'WSD', [sample(1, 1), { ...sample(2, 2), dataValue: Number.NaN }]),
  ).rejects.toThrow('NOT NULL');
  expect(console.error).toHaveBeenCalledExactlyOnceWith('batchInsertTemperature error', expect.anything());

  const pageCount = db.get('PRAGMA page_count')!['page_count'] as number;
  db.exec(`PRAGMA max_page_count = ${pageCount}`);
  const manySamples = Array.from({ length: 5000 }, (_, n) => sample(n, n));
  await expect(log.batchInsertTemperature('a', 'WSD', manySamples)).rejects.toThrow('full');
  expect(await log.queryTemperatureByRange('a', 'WSD', 0, 9999)).toEqual([]);
  db.exec('PRAGMA max_page_count = 100000');
  await log.batchInsertTemperature('a', 'WSD', manySamples);
  expect(await log.queryTemperatureByRange('a', 'WSD', 0, 9999)).toHaveLength(5000);
});

test('without a database, returns nothing and logs one error; works as soon as the database can be opened', async () => {
  let isLocked = true;
  const log = createTemperatureLog(() => (isLocked ? Promise.reject(new Error('another tab has it')) : openInMemory()));
  expect(await log.queryTemperatureByRange('a', 'WSD', 0, 99)).toEqual([]);
  expect(await log.getLatestTimestamp('a')).toBe(0);
  await expect(log.batchInsertTemperature('a', 'WSD', [sample(1, 1)])).rejects.toThrow();
  expect(console.error).toHaveBeenCalledOnce();

  isLocked = false;
  await log.batchInsertTemperature('a', 'WSD', [sample(1, 1)]);
  expect(await log.getLatestTimestamp('a')).toBe(1);
});

/** Measures the temperature log, used like charts use it. The reference is SQL in the same database. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import sqlite, { type Database } from 'node-sqlite3-wasm';

import type { SqlValue } from '../../src/platform/storage/openDatabase.ts';
import { type Sample, createTemperatureLog } from '../../src/shell/temperatureLog.ts';
import { type Measurement, median } from '../measurement.mts';

const minutes = 72 * 60;
const devices = Array.from({ length: 10 }, (_, n) => `device ${n}`);
/** Charts store the samples that they load in batches of this size. */
const batchSize = 200;
const samples: Sample[] = Array.from({ length: minutes }, (_, minute) => ({
  time: `2024/3/5 07:${minute % 60}:00`,
  dataValue: 20 + Math.sin(minute / 500) * 5,
  timeStemp: 1_700_000_000 + minute * 60,
}));

async function openLog(db: Database) {
  const log = createTemperatureLog(async () => ({
    run: async (statement: string, values: SqlValue[] = []) => db.run(statement, values),
    all: async <Row,>(statement: string, values: SqlValue[] = []) => db.all(statement, values) as Row[],
  }));
  // The first query creates the tables.
  await log.getLatestTimestamp('');
  return log;
}

async function measureLog(db: Database): Promise<number> {
  const log = await openLog(db);
  const start = performance.now();
  for (const device of devices) {
    for (let offset = 0; offset < minutes; offset += batchSize)
      await log.batchInsertTemperature(device, 'WSD', samples.slice(offset, offset + batchSize));
    await log.queryTemperatureByRange(device, 'WSD', 0, 2_000_000_000);
  }
  return performance.now() - start;
}

async function measurePlainSql(db: Database): Promise<number> {
  await openLog(db);
  const start = performance.now();
  db.run('BEGIN');
  const insert = db.prepare(
    'INSERT OR REPLACE INTO temperature_log (device_business_id, topic, time, data_value, time_stemp) VALUES (?, ?, ?, ?, ?)',
  );
  const query = db.prepare(
    `SELECT time, data_value, time_stemp FROM temperature_log
     WHERE device_business_id = ? AND time_stemp BETWEEN ? AND ? AND topic = ? ORDER BY time_stemp`,
  );
  for (const device of devices) {
    for (const { time, dataValue, timeStemp } of samples) insert.run([device, 'WSD', time, dataValue, timeStemp]);
    query.all([device, 0, 2_000_000_000, 'WSD']);
  }
  insert.finalize();
  query.finalize();
  db.run('COMMIT');
  return performance.now() - start;
}

export default async function bench(): Promise<Measurement[]> {
  const folder = mkdtempSync(join(tmpdir(), 'temperature-log-'));
  const originalLog = console.log;
  console.log = () => undefined;
  const times: [log: number, plainSql: number][] = [];
  const measureOnNewDatabase = async (measure: (db: Database) => Promise<number>) => {
    const db = new sqlite.Database(join(folder, `${times.length}-${measure.name}.db`));
    const time = await measure(db);
    db.close();
    return time;
  };
  for (let run = 0; run < 7; run++)
    times.push([await measureOnNewDatabase(measureLog), await measureOnNewDatabase(measurePlainSql)]);
  console.log = originalLog;
  rmSync(folder, { recursive: true });
  const value = median(times.map(([log]) => log)) / median(times.map(([, plainSql]) => plainSql));
  return [
    {
      label: 'temperature log, 72 hours of ten devices, against one plain transaction',
      value,
      unit: ' times',
      target: 1.3,
    },
  ];
}

/** Mocks the secure storage, the databases, and the modules that share and save files. */
const { Platform } = require('react-native');

const { mockExpoModule } = require('../mockNativeModules');

const secrets = new Map();
jest.mock('expo-secure-store/build/ExpoSecureStore', () => globalThis.expo.modules.ExpoSecureStore);
mockExpoModule('ExpoSecureStore', {
  getValueWithKeyAsync: async key => secrets.get(key) ?? null,
  setValueWithKeyAsync: async (value, key) => void secrets.set(key, value),
  deleteValueWithKeyAsync: async key => void secrets.delete(key),
});
/** By file name. The databases are in memory. */
const mockDatabases = new Map();
// Queries for temperatures always return three samples, so that charts aren't empty.
jest.mock('expo-sqlite', () => {
  const { Database } = jest.requireActual('node-sqlite3-wasm');
  const now = Math.floor(Date.now() / 1000);
  const samples = [21, 23.5, 22].map((value, n) => ({
    time: `2024/3/7 09:0${n}:00`,
    data_value: value,
    time_stemp: now - 180 + 60 * n,
  }));
  const createDatabase = () => {
    const database = new Database();
    return {
      runAsync: async (statement, values) => database.run(statement, values),
      getAllAsync: async (statement, values) =>
        statement.includes('data_value') ? samples : database.all(statement, values),
    };
  };
  return {
    defaultDatabaseDirectory: '/app/Documents/SQLite',
    openDatabaseAsync: jest.fn(async file => {
      if (!mockDatabases.has(file)) mockDatabases.set(file, createDatabase());
      return mockDatabases.get(file);
    }),
    deleteDatabaseAsync: async file => void mockDatabases.delete(file),
  };
});
mockExpoModule('ExpoSharing', { shareAsync: async () => {} });
// Android's file system passes the address of a file to Java, which refuses these characters.
if (Platform.OS === 'android') {
  const { File } = require('expo-file-system');
  const { create } = File.prototype;
  File.prototype.create = function (options) {
    if (/[[\]]/.test(this.uri)) throw new Error(`Illegal character in path: ${this.uri}`);
    return create.call(this, options);
  };
}
if (Platform.OS === 'android') mockExpoModule('PhoneDownloads', { save: async () => {} });

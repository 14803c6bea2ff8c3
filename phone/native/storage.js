/** The secure store, the key-value store and the database. */
const { playExpoModule } = require('../play');

const secrets = new Map();
jest.mock('expo-secure-store/build/ExpoSecureStore', () => globalThis.expo.modules.ExpoSecureStore);
playExpoModule('ExpoSecureStore', {
  getValueWithKeyAsync: async key => secrets.get(key) ?? null,
  setValueWithKeyAsync: async (value, key) => void secrets.set(key, value),
  deleteValueWithKeyAsync: async key => void secrets.delete(key),
});
jest.mock('expo-sqlite/kv-store', () => {
  const texts = new Map();
  return {
    Storage: {
      getItem: async key => texts.get(key) ?? null,
      setItem: async (key, value) => void texts.set(key, value),
      removeItem: async key => void texts.delete(key),
    },
  };
});
// It keeps nothing, and answers every question for samples with the same few, so that charts have something to draw.
jest.mock('expo-sqlite', () => {
  const now = Math.floor(Date.now() / 1000);
  const samples = [21, 23.5, 22].map((value, n) => ({
    time: `2024/3/7 09:0${n}:00`,
    data_value: value,
    time_stemp: now - 180 + 60 * n,
  }));
  return {
    openDatabaseAsync: async () => ({
      runAsync: async () => undefined,
      getAllAsync: async statement => (statement.includes('data_value') ? samples : []),
    }),
  };
});

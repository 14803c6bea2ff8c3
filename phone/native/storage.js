/** The secure store and the key-value store. */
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

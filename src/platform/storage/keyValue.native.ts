/** The persistent texts of the app, in the phone's own database. */
import { Storage } from 'expo-sqlite/kv-store';

import type { KeyValue } from './keyValue';

export const keyValue = {
  get: key => Storage.getItem(key),
  set: (key, value) => Storage.setItem(key, value),
  remove: key => Storage.removeItem(key).then(() => undefined),
} satisfies KeyValue;

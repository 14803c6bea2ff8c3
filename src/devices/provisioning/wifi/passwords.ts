/**
 * Remembers Wi-Fi passwords in the phone's secure storage. Failures are not logged, because they could contain a
 * password.
 */
import { noExpiry, loadStoredList, wifiPasswordStorageDB } from '../../../shell/storage';

interface SavedPassword {
  ssid: string;
  password: string;
  timestamp: number;
}

const key = 'wifiPasswordHistory';
const maxPasswords = 20;

const loadPasswords = () => loadStoredList(wifiPasswordStorageDB, key) as Promise<SavedPassword[] | undefined>;

/** Returns the saved password of a network. */
export const getSaveWifiPassword = async (ssid: string): Promise<string | undefined> =>
  (await loadPasswords())?.find(record => record.ssid === ssid)?.password;

/** Replaces the password of a known network, or adds a new entry. If the list is full, its first entry is dropped. */
export async function saveWifiPassword({ ssid, password }: Omit<SavedPassword, 'timestamp'>): Promise<void> {
  const history = await loadPasswords();
  if (!history) return;
  const knownIndex = history.findIndex(record => record.ssid === ssid);
  const newRecord = { ssid, password, timestamp: Date.now() };
  if (knownIndex < 0) history.push(newRecord);
  else history[knownIndex] = newRecord;
  void wifiPasswordStorageDB.save({ key, data: history.slice(-maxPasswords), expires: noExpiry });
}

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
const savePasswords = (data: SavedPassword[]) => void wifiPasswordStorageDB.save({ key, data, expires: noExpiry });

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
  savePasswords(history.slice(-maxPasswords));
}

export async function removeWifiPassword(ssid: string): Promise<void> {
  const history = await loadPasswords();
  if (history) savePasswords(history.filter(record => record.ssid !== ssid));
}

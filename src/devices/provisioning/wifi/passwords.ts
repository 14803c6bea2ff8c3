/** The Wi-Fi passwords that the user asked to have remembered. They lie in the secure store, and no failure here is logged. */
import { noExpiry, loadStoredList, wifiPasswordStorageDB } from '../../../shell/storage';

interface SavedPassword {
  ssid: string;
  password: string;
  timestamp: number;
}

const key = 'wifiPasswordHistory';
const maxPasswords = 20;

const loadPasswords = () => loadStoredList(wifiPasswordStorageDB, key) as Promise<SavedPassword[] | undefined>;

export const getSaveWifiPassword = async (ssid: string): Promise<string | undefined> =>
  (await loadPasswords())?.find(record => record.ssid === ssid)?.password;

/** A known network keeps its place, and the first places give way. */
export async function saveWifiPassword({ ssid, password }: Omit<SavedPassword, 'timestamp'>): Promise<void> {
  const history = await loadPasswords();
  if (!history) return;
  const knownIndex = history.findIndex(record => record.ssid === ssid);
  history[knownIndex < 0 ? history.length : knownIndex] = { ssid, password, timestamp: Date.now() };
  void wifiPasswordStorageDB.save({ key, data: history.slice(-maxPasswords), expires: noExpiry });
}

/** The Wi-Fi passwords that the user asked to have remembered. They lie in the secure store, and no failure here is logged. */
import { forGood, storedList, wifiPasswordStorageDB } from '../../../shell/storage';

interface Remembered {
  ssid: string;
  password: string;
  timestamp: number;
}

const key = 'wifiPasswordHistory';
const most = 20;

const load = () => storedList(wifiPasswordStorageDB, key) as Promise<Remembered[] | undefined>;

export const getSaveWifiPassword = async (ssid: string): Promise<string | undefined> =>
  (await load())?.find(record => record.ssid === ssid)?.password;

/** A known network keeps its place, and the first places give way. */
export async function saveWifiPassword({ ssid, password }: Omit<Remembered, 'timestamp'>): Promise<void> {
  const history = await load();
  if (!history) return;
  const known = history.findIndex(record => record.ssid === ssid);
  history[known < 0 ? history.length : known] = { ssid, password, timestamp: Date.now() };
  void wifiPasswordStorageDB.save({ key, data: history.slice(-most), expires: forGood });
}

/** The Wi-Fi passwords that the user asked to have remembered. They lie in the secure store, and no failure here is logged. */
import { forGood, wifiPasswordStorageDB } from '../../../shell/storage';

interface Remembered {
  ssid: string;
  password: string;
  timestamp: number;
}

const key = 'wifiPasswordHistory';
const most = 20;

/** Gives nothing when the store fails: what it holds may still be there. */
async function load(): Promise<Remembered[] | undefined> {
  try {
    const stored = await wifiPasswordStorageDB.load({ key });
    return Array.isArray(stored) ? (stored as Remembered[]) : [];
  } catch (error) {
    const { name } = error as Error;
    if (name === 'ExpiredError') void wifiPasswordStorageDB.remove({ key });
    return name === 'ExpiredError' || name === 'NotFoundError' ? [] : undefined;
  }
}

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

/** What this phone remembers for the device list: the last category. */
import { noExpiry, loadValue, userXuanZhongFenLeiStorageDB } from '../../shell/storage';

/** Its id, empty when there is none yet. */
export async function loadLastCategory(): Promise<string | undefined> {
  const last = await loadValue(userXuanZhongFenLeiStorageDB, 'localClassifyId');
  return last && (typeof last.value === 'string' ? last.value : '');
}

export const saveLastCategory = (id: string): Promise<void> =>
  userXuanZhongFenLeiStorageDB.save({ key: 'localClassifyId', data: id, expires: noExpiry });

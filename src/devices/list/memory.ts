/** What this phone remembers for the device list: the last category. */
import { forGood, recall, userXuanZhongFenLeiStorageDB } from '../../shell/storage';

/** Its id, empty when there is none yet. */
export async function lastCategory(): Promise<string | undefined> {
  const last = await recall(userXuanZhongFenLeiStorageDB, 'localClassifyId');
  return last && (typeof last.value === 'string' ? last.value : '');
}

export const saveLastCategory = (id: string): Promise<void> =>
  userXuanZhongFenLeiStorageDB.save({ key: 'localClassifyId', data: id, expires: forGood });

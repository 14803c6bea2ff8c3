/** Stores which category was last selected on this phone. */
import { noExpiry, loadValue, userXuanZhongFenLeiStorageDB } from '../../shell/storage';

/** Resolves to an empty text if no category is stored, and to `undefined` if the stored one has expired. */
export async function loadLastCategoryId(): Promise<string | undefined> {
  const { value: id, isExpired } = await loadValue(userXuanZhongFenLeiStorageDB, 'localClassifyId');
  if (isExpired) return undefined;
  return typeof id === 'string' ? id : '';
}

export const saveLastCategoryId = (id: string): Promise<void> =>
  userXuanZhongFenLeiStorageDB.save({ key: 'localClassifyId', data: id, expires: noExpiry });

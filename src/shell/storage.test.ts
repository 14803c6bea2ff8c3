import { expect, test, vi } from 'vitest';

import { keyValue } from '../platform/storage/keyValue';
import {
  citySearchStorage,
  loadValue,
  noExpiry,
  storage,
  tempLogStorage,
  userLangStorageDB,
  userLoginStorageDB,
} from './storage';

const day = 86_400_000;

test('distinguishes expired from missing entries, and loads an entry from any area', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  await expect(storage.load({ key: 'none' })).rejects.toMatchObject({ name: 'NotFoundError' });

  void userLangStorageDB.save({ key: 'list', data: ['Bergen'], expires: null });
  expect(await citySearchStorage.load({ key: 'list' })).toEqual(['Bergen']);

  void tempLogStorage.save({ key: 'log', data: 1, expires: 14 * day });
  void userLangStorageDB.save({ key: 'userLang', data: 'en', expires: noExpiry });
  void storage.save({ key: 'short', data: 1, expires: day });
  expect(await storage.load({ key: 'short' })).toBe(1);
  vi.setSystemTime(Date.now() + day + 1);
  await expect(storage.load({ key: 'short' })).rejects.toMatchObject({ name: 'ExpiredError' });
  expect(await tempLogStorage.load({ key: 'log' })).toBe(1);
  vi.setSystemTime(Date.now() + 400 * day);
  await expect(tempLogStorage.load({ key: 'log' })).rejects.toMatchObject({ name: 'ExpiredError' });
  // `loadValue` removes an expired entry.
  expect([await loadValue(tempLogStorage, 'log'), await loadValue(tempLogStorage, 'log')]).toEqual([
    { isExpired: true },
    { isExpired: false },
  ]);
  expect(await userLangStorageDB.load({ key: 'userLang' })).toBe('en');

  await userLangStorageDB.remove({ key: 'list' });
  await expect(userLangStorageDB.load({ key: 'list' })).rejects.toMatchObject({ name: 'NotFoundError' });
});

test('loads what was saved last, even if an earlier write takes longer', async () => {
  const delays = [30, 1];
  vi.spyOn(keyValue, 'set').mockImplementation(async (key, value) => {
    await new Promise(resolve => setTimeout(resolve, delays.shift()));
    localStorage.setItem(key, value);
  });
  void citySearchStorage.save({ key: 'a', data: 'first', expires: null });
  void citySearchStorage.save({ key: 'a', data: 'second', expires: null });
  expect(await citySearchStorage.load({ key: 'a' })).toBe('second');
});

test('reads again if the store is locked for a moment, and returns what was saved meanwhile', async () => {
  localStorage.setItem('a', JSON.stringify({ data: 'old', until: null }));
  const get = vi.spyOn(keyValue, 'get').mockRejectedValueOnce(new Error('database is locked'));
  expect(await citySearchStorage.load({ key: 'a' })).toBe('old');
  get.mockRejectedValueOnce(new Error('database is locked'));
  const read = citySearchStorage.load({ key: 'a' });
  await Promise.resolve();
  void citySearchStorage.save({ key: 'a', data: 'new', expires: null });
  expect(await read).toBe('new');
});

test('a failed write rejects for a caller that waits, and does no harm to others', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(keyValue, 'set').mockRejectedValue(new Error('full'));
  void tempLogStorage.save({ key: 'a', data: 1, expires: null });
  await expect(tempLogStorage.save({ key: 'a', data: 2, expires: null })).rejects.toThrow('full');
});

test('never stores a login unencrypted', async () => {
  // There is no IndexedDB in tests, so the secure store can't work. It must fail instead of storing plain text.
  vi.spyOn(console, 'error').mockReturnValue();
  await userLoginStorageDB
    .save({ key: 'lastLoginUser', data: { loginToken: 'secret-token' }, expires: null })
    .catch(() => undefined);
  expect(JSON.stringify(localStorage)).not.toContain('secret-token');
});

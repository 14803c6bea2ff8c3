import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { keyValue } from '../../platform/storage/keyValue';
import { citySearchStorage } from '../../shell/storage';
import { mockBroker, mockNavigation } from '../../testing/mocks';
import { advanceTime, flushPromises } from '../../testing/time';
import { cities, searchCities } from './cities';
import { Location, type LocationParams } from './Location';

const mac = 'A4:C1:38:00:00:0C';
const findCity = (query: string) => searchCities(query)[0]!;

function openPicker(params: Partial<LocationParams> = {}) {
  const navigation = mockNavigation<LocationParams>({ params: { shebeiValue: { macAddress: mac } }, ...params });
  const screen = new Location(navigation);
  screen.mount();
  return { screen, navigation };
}

beforeEach(async () => {
  await citySearchStorage.remove({ key: 'list' });
  vi.useFakeTimers({ now: 1_700_000_000_500 });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('all cities of the world have the Chinese name of a city, and no name contains spaces', () => {
  expect(cities.length).toBeGreaterThan(7000);
  expect(cities.length).toBeLessThan(9000);
  expect(cities.filter(({ word, cname }) => /\s/.test(word + cname) || !/\p{sc=Han}/u.test(cname))).toEqual([]);
  expect(cities.filter(({ cname }) => /省$|自治|历史中心/.test(cname))).toEqual([]);
  expect(searchCities('  ')).toEqual(cities);
});

test('no two cities have the same full name, in either language', () => {
  for (const label of ['word', 'cword'] as const)
    expect(new Set(cities.map(city => city[label])).size).toBe(cities.length);
  expect(findCity('portland ore')).toMatchObject({
    name: 'Portland',
    word: 'PortlandOregon,UnitedStates',
    cword: '波特兰俄勒冈州美国',
  });
});

test.each([
  ['new york', '纽约美国'],
  ['são  pau', '圣保罗巴西'],
  ['VIENNA', '维也纳奥地利'],
  ['深圳', '深圳中国'],
  ['德国', '柏林德国'],
])('"%s" finds %s first', (query, cword) => expect(findCity(query).cword).toBe(cword));

test('cities with a matching name come before cities in a matching country', () => {
  const names = searchCities('mexico').map(({ name }) => /mexico/i.test(name));
  expect(names.lastIndexOf(true)).toBe(names.indexOf(false) - 1);
  expect(names[0]).toBe(true);
});

test('the selected city is sent once, even if the picker closes before the broker is connected again', async () => {
  const broker = mockBroker();
  const callback = vi.fn<() => void>();
  const { screen, navigation } = openPicker({ topic: 'wifimodulewrite', callback });
  broker.isConnected = false;
  screen.selectCity(findCity('深圳'));
  expect(navigation.closeCount).toBe(1);
  screen.unmount();
  await flushPromises();
  const text = '{"method":"city","param":["深圳","Shenzhen"],"time":1700000000}';
  expect(broker.sentMessages).toEqual([{ topic: `wifimodulewrite${mac}`, text, qos: 1, retained: false }]);
  expect(callback).toHaveBeenCalledOnce();
});

test('the stored list of recent cities is not overwritten if it could not be read', async () => {
  mockBroker();
  openPicker().screen.selectCity(findCity('berlin'));
  await flushPromises();
  const failingRead = vi.spyOn(keyValue, 'get').mockRejectedValue(new Error('locked'));
  openPicker().screen.selectCity(findCity('vienna'));
  await advanceTime(1000);
  failingRead.mockRestore();
  openPicker().screen.selectCity(findCity('tokyo'));
  await flushPromises();
  expect(await citySearchStorage.load({ key: 'list' })).toMatchObject([{ name: 'Berlin' }, { name: 'Tokyo' }]);
});

test('recent cities are listed once and newest first, even if they were selected before the list had loaded', async () => {
  const broker = mockBroker();
  for (const name of ['berlin', 'vienna', 'berlin', 'tokyo']) {
    openPicker().screen.selectCity(findCity(name));
    await flushPromises();
  }
  const { screen } = openPicker();
  await flushPromises();
  screen.search('nowhere at all');
  expect(screen.listedCities).toEqual([]);
  screen.search('');
  expect(screen.listedCities.map(({ name }) => name)).toEqual(['Tokyo', 'Vienna', 'Berlin']);
  expect(broker.sentMessages.map(({ topic }) => topic)).toEqual(Array(4).fill(`APPWT${mac}`));
});

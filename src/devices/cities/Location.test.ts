import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { keyValue } from '../../platform/storage/keyValue';
import { citySearchStorage } from '../../shell/storage';
import { mockBroker, mockNavigation } from '../../testing/mocks';
import { cities, searchCities } from './cities';
import { Location, type LocationParams } from './Location';

const mac = 'A4:C1:38:00:00:0C';
const findCity = (query: string) => searchCities(query)[0]!;
const flushPromises = () => vi.advanceTimersByTimeAsync(0);

function open(more: Partial<LocationParams> = {}) {
  const navigation = mockNavigation<LocationParams>({ params: { shebeiValue: { macAddress: mac } }, ...more });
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

test('the table holds the world in both languages, without blanks', () => {
  expect(cities.length).toBeGreaterThan(7000);
  expect(cities.length).toBeLessThan(9000);
  expect(cities.filter(({ word, cname }) => /\s/.test(word + cname) || !/\p{sc=Han}/u.test(cname))).toEqual([]);
  expect(searchCities('  ')).toEqual(cities);
});

test('cities that share their name and country are told apart in both languages', () => {
  for (const label of ['word', 'cword'] as const)
    expect(new Set(cities.map(one => one[label])).size).toBe(cities.length);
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

test('cities of that name come before the cities of that country', () => {
  const names = searchCities('mexico').map(({ name }) => /mexico/i.test(name));
  expect(names.lastIndexOf(true)).toBe(names.indexOf(false) - 1);
  expect(names[0]).toBe(true);
});

test('a pick goes out once on its topic, also when the picker has closed before the broker is back', async () => {
  const broker = mockBroker();
  const callback = vi.fn<() => void>();
  const { screen, navigation } = open({ topic: 'wifimodulewrite', callback });
  broker.isUp = false;
  screen.selectCity(findCity('深圳'));
  expect(navigation.closeCount).toBe(1);
  screen.unmount();
  await flushPromises();
  const text = '{"method":"city","param":["深圳","Shenzhen"],"time":1700000000}';
  expect(broker.sentMessages).toEqual([{ topic: `wifimodulewrite${mac}`, text, qos: 1, retained: false }]);
  expect(callback).toHaveBeenCalledOnce();
});

test('a list that could not be read is not overwritten', async () => {
  mockBroker();
  open().screen.selectCity(findCity('berlin'));
  await flushPromises();
  const locked = vi.spyOn(keyValue, 'get').mockRejectedValue(new Error('locked'));
  open().screen.selectCity(findCity('vienna'));
  await vi.advanceTimersByTimeAsync(1000);
  locked.mockRestore();
  open().screen.selectCity(findCity('tokyo'));
  await flushPromises();
  expect(await citySearchStorage.load({ key: 'list' })).toMatchObject([{ name: 'Berlin' }, { name: 'Tokyo' }]);
});

test('recent cities stand newest first and once each, also when picked before the list had loaded', async () => {
  const broker = mockBroker();
  for (const name of ['berlin', 'vienna', 'berlin', 'tokyo']) {
    open().screen.selectCity(findCity(name));
    await flushPromises();
  }
  const { screen } = open();
  await flushPromises();
  screen.search('nowhere at all');
  expect(screen.listedCities).toEqual([]);
  screen.search('');
  expect(screen.listedCities.map(({ name }) => name)).toEqual(['Tokyo', 'Vienna', 'Berlin']);
  expect(broker.sentMessages.map(({ topic }) => topic)).toEqual(Array(4).fill(`APPWT${mac}`));
});

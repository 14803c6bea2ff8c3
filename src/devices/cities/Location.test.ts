import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { keyValue } from '../../platform/storage/keyValue';
import { citySearchStorage } from '../../shell/storage';
import { testBroker, testPlace } from '../../testing/desk';
import { cities, searchCities } from './cities';
import { Location, type LocationParams } from './Location';

const mac = 'A4:C1:38:00:00:0C';
const city = (query: string) => searchCities(query)[0]!;
const settle = () => vi.advanceTimersByTimeAsync(0);

function open(more: Partial<LocationParams> = {}) {
  const place = testPlace<LocationParams>({ params: { shebeiValue: { macAddress: mac } }, ...more });
  const screen = new Location(place);
  screen.begin();
  return { screen, place };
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
  expect(city('portland ore')).toMatchObject({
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
])('"%s" finds %s first', (query, cword) => expect(city(query).cword).toBe(cword));

test('cities of that name come before the cities of that country', () => {
  const names = searchCities('mexico').map(({ name }) => /mexico/i.test(name));
  expect(names.lastIndexOf(true)).toBe(names.indexOf(false) - 1);
  expect(names[0]).toBe(true);
});

test('a pick goes out once on its topic, also when the picker has closed before the broker is back', async () => {
  const broker = testBroker();
  const callback = vi.fn<() => void>();
  const { screen, place } = open({ topic: 'wifimodulewrite', callback });
  broker.up = false;
  screen.pick(city('深圳'));
  expect(place.closed).toBe(1);
  screen.end();
  await settle();
  const text = '{"method":"city","param":["深圳","Shenzhen"],"time":1700000000}';
  expect(broker.sent).toEqual([{ topic: `wifimodulewrite${mac}`, text, qos: 1, retained: false }]);
  expect(callback).toHaveBeenCalledOnce();
});

test('a list that could not be read is not overwritten', async () => {
  testBroker();
  open().screen.pick(city('berlin'));
  await settle();
  const locked = vi.spyOn(keyValue, 'get').mockRejectedValue(new Error('locked'));
  open().screen.pick(city('vienna'));
  await vi.advanceTimersByTimeAsync(1000);
  locked.mockRestore();
  open().screen.pick(city('tokyo'));
  await settle();
  expect(await citySearchStorage.load({ key: 'list' })).toMatchObject([{ name: 'Berlin' }, { name: 'Tokyo' }]);
});

test('recent cities stand newest first and once each, also when picked before the list had loaded', async () => {
  const broker = testBroker();
  for (const name of ['berlin', 'vienna', 'berlin', 'tokyo']) {
    open().screen.pick(city(name));
    await settle();
  }
  const { screen } = open();
  await settle();
  screen.search('nowhere at all');
  expect(screen.shown).toEqual([]);
  screen.search('');
  expect(screen.shown.map(({ name }) => name)).toEqual(['Tokyo', 'Vienna', 'Berlin']);
  expect(broker.sent.map(({ topic }) => topic)).toEqual(Array(4).fill(`APPWT${mac}`));
});

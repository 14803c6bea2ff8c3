// @vitest-environment node
import { expect, test } from 'vitest';

import { setUpDeviceTests } from '../setUpDeviceTests.mts';
import type { Slot } from './slots.mts';

const simulation = setUpDeviceTests();
const { find, send, reports } = simulation;
const passMinutes = (minutes: number) => simulation.clock.advance(minutes * 60_000);
const inMinutes = (minutes: number) => Math.floor(simulation.clock.now() / 1000) + minutes * 60;
const status = (name: string) => reports(find(name), 'PROWT').findLast(report => !report['method'])!.param;
const listed = (name: string): Slot[] => reports(find(name), 'ClientProducerToServer').at(-1)!['alarm']!;
const write = (name: string, ...slot: unknown[]) =>
  send(find(name), 'ServerProducerToClient', `{"method":"addtemp","alarm":${JSON.stringify(slot)},"time":1}`);

test.each([
  ['客厅地暖', [1, 305, 20], ['C', 30.5, 2]],
  ['Powder coating oven', [0, 250, 12.5], ['H', 250, 12.5]],
  ['Rain tank', [1, 550, 100], ['C', 55, 10]],
])('%s takes a once slot at its minute, and disables it', (name, values, taken) => {
  const slot = [8, inMinutes(5), ...values, 0, 1];
  write(name, ...slot);
  passMinutes(4);
  find(name).reportState();
  expect([listed(name)[2], status(name)[6] === taken[1]]).toEqual([slot, false]);
  passMinutes(1);
  expect([listed(name)[2], status(name).slice(5, 8)]).toEqual([slot.with(6, 0), taken]);
});

test('a repeating slot runs on its days only; a disabled or past one never', () => {
  const tomorrow = new Date((inMinutes(5) + 86_400) * 1000).getDay();
  write('客厅地暖', 3, inMinutes(-2), 0, 110, 10, 0, 1);
  write('客厅地暖', 5, inMinutes(9), 0, 120, 10, 127, 0);
  write('客厅地暖', 8, inMinutes(5), 0, 130, 10, 1 << tomorrow, 1);
  const after = (hours: number) => (passMinutes(hours * 60), find('客厅地暖').reportState(), status('客厅地暖')[6]);
  expect([after(20), after(8)]).toEqual([25, 13]);
  expect(listed('客厅地暖').map(slot => slot[6])).toEqual([1, 0, 1, 0]);
});

test('a slot that is not its own, or not whole, changes nothing', () => {
  send(find('客厅地暖'), 'ServerProducerToClient', '{"method": "findtemp", "time":1}');
  const before = listed('客厅地暖');
  write('客厅地暖', 0, inMinutes(5), 0, 250, 10, 0, 1);
  write('客厅地暖', 3, inMinutes(5), 0, '250', 10, 0, 1);
  write('客厅地暖', 3, inMinutes(5) * 1000, 0, 250, 10, 0, 1);
  write('客厅地暖', 3, inMinutes(5), 0, 250, 10, 0, 1, inMinutes(9));
  expect(reports(find('客厅地暖'), 'ClientProducerToServer').map(r => r['alarm'])).toEqual(Array(5).fill(before));
});

test('the cold store holds a slot from its start to its end', () => {
  const name = '鲜切花冷库';
  write(name, 3, inMinutes(5), 1, 50, -185, 0, 1, inMinutes(65));
  const after = (minutes: number) => (passMinutes(minutes), find(name).reportState(), status(name).slice(6, 8).join());
  expect([after(4), after(1), after(59), after(1)]).toEqual(['-16,-20', '5,-18.5', '5,-18.5', '-16,-20']);
  expect(listed(name)[0]![6]).toBe(0);
});

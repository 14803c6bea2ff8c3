// @vitest-environment node
import { expect, test } from 'vitest';

import { setUpDeviceTests } from '../setUpDeviceTests.mts';
import type { Slot } from './slots.mts';

const simulation = setUpDeviceTests();
const { findDevice, send, getReports } = simulation;
const passMinutes = (minutes: number) => simulation.clock.advance(minutes * 60_000);
/**
 * Slot times are Unix seconds, while the clock counts milliseconds. Rounding down ensures that
 * advancing by the same number of minutes reaches the slot. The result depends on the present
 * clock time, so call this before time passes.
 */
const getTimeInMinutes = (minutes: number) => Math.floor(simulation.clock.now() / 1000) + minutes * 60;
/**
 * Status reports have no `method`, which tells them apart from replies to commands under the same
 * topic name.
 */
const getStatus = (name: string) => getReports(findDevice(name), 'PROWT').findLast(report => !report['method'])!.param;
const getSlots = (name: string): Slot[] => getReports(findDevice(name), 'ClientProducerToServer').at(-1)!['alarm']!;
const writeSlot = (name: string, ...slot: unknown[]) =>
  send(findDevice(name), 'ServerProducerToClient', `{"method":"addtemp","alarm":${JSON.stringify(slot)},"time":1}`);

test.each([
  ['客厅地暖', [1, 305, 20], ['C', 30.5, 2]],
  ['Powder coating oven', [0, 250, 12.5], ['H', 250, 12.5]],
  ['Rain tank', [1, 550, 100], ['C', 55, 10]],
])('%s applies a one-time slot at its time, and then disables the slot', (name, values, expectedValues) => {
  // The weekday mask 0 makes the slot run once, and the last 1 enables it. The heating and the
  // tank take tenths, so 305 becomes 30.5, but the oven takes 250 as it is.
  const slot = [8, getTimeInMinutes(5), ...values, 0, 1];
  writeSlot(name, ...slot);
  passMinutes(4);
  findDevice(name).reportStatus();
  expect([getSlots(name)[2], getStatus(name)[6] === expectedValues[1]]).toEqual([slot, false]);
  passMinutes(1);
  expect([getSlots(name)[2], getStatus(name).slice(5, 8)]).toEqual([slot.with(6, 0), expectedValues]);
});

test('a repeating slot only runs on its weekdays, and a disabled or past slot never runs', () => {
  const tomorrow = new Date((getTimeInMinutes(5) + 86_400) * 1000).getDay();
  writeSlot('客厅地暖', 3, getTimeInMinutes(-2), 0, 110, 10, 0, 1);
  // Slot 5 is due four minutes after slot 8, so if it ran while disabled, the last set value would
  // be 12 instead of 13.
  writeSlot('客厅地暖', 5, getTimeInMinutes(9), 0, 120, 10, 127, 0);
  // Only tomorrow's bit is set: after 20 hours the value is still 25, and after 28 hours it is 13.
  writeSlot('客厅地暖', 8, getTimeInMinutes(5), 0, 130, 10, 1 << tomorrow, 1);
  const getSetValueAfter = (hours: number) => {
    passMinutes(hours * 60);
    findDevice('客厅地暖').reportStatus();
    return getStatus('客厅地暖')[6];
  };
  expect([getSetValueAfter(20), getSetValueAfter(8)]).toEqual([25, 13]);
  expect(getSlots('客厅地暖').map(slot => slot[6])).toEqual([1, 0, 1, 0]);
});

test('a slot with an unknown number or invalid values changes nothing', () => {
  send(findDevice('客厅地暖'), 'ServerProducerToClient', '{"method": "findtemp", "time":1}');
  const before = getSlots('客厅地暖');
  writeSlot('客厅地暖', 0, getTimeInMinutes(5), 0, 250, 10, 0, 1);
  writeSlot('客厅地暖', 3, getTimeInMinutes(5), 0, '250', 10, 0, 1);
  // This time is in milliseconds instead of seconds.
  writeSlot('客厅地暖', 3, getTimeInMinutes(5) * 1000, 0, 250, 10, 0, 1);
  writeSlot('客厅地暖', 3, getTimeInMinutes(5), 0, 250, 10, 0, 1, getTimeInMinutes(9));
  // The query and the four rejected writes each send the unchanged list, which makes five reports.
  expect(getReports(findDevice('客厅地暖'), 'ClientProducerToServer').map(r => r['alarm'])).toEqual(
    Array(5).fill(before),
  );
});

test('the cold store uses the values of a slot from its start to its end', () => {
  const name = '鲜切花冷库';
  // The eighth value is the end time. The checks fall on minutes 4, 5, 64 and 65, just around both
  // limits.
  writeSlot(name, 3, getTimeInMinutes(5), 1, 50, -185, 0, 1, getTimeInMinutes(65));
  const getSetValuesAfter = (minutes: number) => {
    passMinutes(minutes);
    findDevice(name).reportStatus();
    return getStatus(name).slice(6, 8).join();
  };
  expect([getSetValuesAfter(4), getSetValuesAfter(1), getSetValuesAfter(59), getSetValuesAfter(1)]).toEqual([
    '-16,-20',
    '5,-18.5',
    '5,-18.5',
    '-16,-20',
  ]);
  expect(getSlots(name)[0]![6]).toBe(0);
});

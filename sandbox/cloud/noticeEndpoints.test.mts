// @vitest-environment node
import { expect, test } from 'vitest';

import { setUpBackEndTests } from './setUpBackEndTests.mts';

/**
 * Checks the alarm notices of a device through requests to the back end: its lists of receivers
 * and alarms, and its notice switches. The helpers turn a device's name into its binding id and
 * put that into the query string. Results are read back with further requests, so writing and
 * reading are tested together.
 */
const { simulation, request, findBindingId } = setUpBackEndTests();
const TANK = 'Rain tank';

/**
 * Encoding matters for '+8613800138000', as a bare plus sign in a query string can be read as a
 * space.
 */
const addToList = (type: number, value: string) =>
  request(
    `userDevice/addProperty?deviceBusinessId=${findBindingId(TANK)}&property=${encodeURIComponent(value)}&type=${type}`,
  );
/**
 * The cast is needed because this endpoint answers with the bare list, without `success` or
 * `result`.
 */
const fetchList = (type: number, name = TANK) =>
  request(`userDevice/queryPropertiesList?deviceBusinessId=${findBindingId(name)}&type=${type}`) as unknown as Record<
    string,
    string
  >[];

test.each([
  [1, '+8613800138000', '  '],
  [2, '13800138000', 'call me'],
  [3, 'a+b@example.com', 'a@example'],
  [4, '13800138001', '13800138009'],
])('the list of receivers %i accepts "%s" once, and refuses "%s"', (type, valid, invalid) => {
  // The second, equal value is refused as a duplicate, the third by the rule of the list.
  expect([valid, valid, invalid].map(value => addToList(type, value).success)).toEqual([true, false, false]);
  // Type 1 must not show up in alarm list 11, nor on another device.
  expect([fetchList(type), fetchList(type + 10), fetchList(type, '番茄棚')]).toMatchObject([
    [{ propertiesValue: valid }],
    [],
    [],
  ]);
});

test('an alarm of a product can be selected for a channel, and only the owner can remove it', () => {
  const fetchAlarms = (name: string) =>
    request(`user/getSysConfig?configKey=${simulation.findDevice(name).record.productBusinessId}`).result;
  expect(JSON.parse(fetchAlarms(TANK))[0]).toEqual({ key: '1N', name: '液位过高' });
  expect(fetchAlarms('Living room lamp')).toBeNull();
  addToList(14, '1N');
  const remove = `userDevice/delProperty?businessId=${fetchList(14)[0]!['businessId']}`;
  // The order counts: the other account has to fail while the entry still exists, and the list is
  // read last.
  expect([request(remove, null, '+86-13800138001').success, request(remove).success, fetchList(14)]).toEqual([
    false,
    true,
    [],
  ]);
});

test('each notice channel can be switched on for each device separately', () => {
  const fetchSwitches = (name: string) =>
    request(`userDevice/getDeviceInfo?deviceBusinaessId=${findBindingId(name)}`).result;
  // Phone goes on and off again, while e-mail is never touched; both must read 0.
  for (const change of ['type=1&value=1', 'type=3&value=1', 'type=2&value=1', 'type=2&value=0'])
    request(`userDevice/updateNoticSwitch?${change}&deviceBusinaessId=${findBindingId(TANK)}`);
  expect(fetchSwitches(TANK)).toEqual({ wechatNotice: 1, phoneNotice: 0, smsNotice: 1, emailNotice: 0 });
  expect(fetchSwitches('番茄棚')).toMatchObject({ wechatNotice: 0 });
});

// @vitest-environment node
import { expect, test } from 'vitest';

import { setUpCloudTests } from './setUpCloudTests.mts';

const { simulation, request, findBindingId } = setUpCloudTests();
const TANK = 'Rain tank';

const add = (type: number, value: string) =>
  request(
    `userDevice/addProperty?deviceBusinessId=${findBindingId(TANK)}&property=${encodeURIComponent(value)}&type=${type}`,
  );
const list = (type: number, name = TANK) =>
  request(`userDevice/queryPropertiesList?deviceBusinessId=${findBindingId(name)}&type=${type}`) as unknown as Record<
    string,
    string
  >[];

test.each([
  [1, '+8613800138000', '  '],
  [2, '13800138000', 'call me'],
  [3, 'a+b@example.com', 'a@example'],
  [4, '13800138001', '13800138009'],
])('list %i takes %s once, and refuses "%s"', (type, good, bad) => {
  expect([good, good, bad].map(value => add(type, value).success)).toEqual([true, false, false]);
  expect([list(type), list(type + 10), list(type, '番茄棚')]).toMatchObject([[{ propertiesValue: good }], [], []]);
});

test("a product's alarm is ticked for a channel, and unticked by its owner only", () => {
  const items = (name: string) =>
    request(`user/getSysConfig?configKey=${simulation.find(name).record.productBusinessId}`).result;
  expect(JSON.parse(items(TANK))[0]).toEqual({ key: '1N', name: '液位过高' });
  expect(items('Living room lamp')).toBeNull();
  add(14, '1N');
  const remove = `userDevice/delProperty?businessId=${list(14)[0]!['businessId']}`;
  expect([request(remove, null, '+86-13800138001').success, request(remove).success, list(14)]).toEqual([
    false,
    true,
    [],
  ]);
});

test('each channel of each device has its switch', () => {
  const flags = (name: string) => request(`userDevice/getDeviceInfo?deviceBusinaessId=${findBindingId(name)}`).result;
  for (const change of ['type=1&value=1', 'type=3&value=1', 'type=2&value=1', 'type=2&value=0'])
    request(`userDevice/updateNoticSwitch?${change}&deviceBusinaessId=${findBindingId(TANK)}`);
  expect(flags(TANK)).toEqual({ wechatNotice: 1, phoneNotice: 0, smsNotice: 1, emailNotice: 0 });
  expect(flags('番茄棚')).toMatchObject({ wechatNotice: 0 });
});

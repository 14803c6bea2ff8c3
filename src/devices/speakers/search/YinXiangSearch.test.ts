import { expect, test, vi } from 'vitest';

import { permissions } from '../../../platform/permissions';
import { alerts } from '../../../shell/alerts';
import { BluetoothManager } from '../../../shell/links/ble';
import { pass } from '../../../testing/adding';
import { openScreen } from '../../../testing/desk';
import { testSpeakers } from '../../../testing/speakers';
import { YinXiangSearch } from './YinXiangSearch';

test('a known speaker is handed over without a scan or a question', async () => {
  const { radio, leftovers } = testSpeakers(BluetoothManager);
  const { place } = openScreen(YinXiangSearch, { lianJieMAC: 'A' });
  await pass(600);
  expect(place.opened).toEqual([['BlueYinXiangControlScreen', { lianJieMAC: 'A', deviceName: '' }]]);
  expect([place.closed, radio.permissionsAsked, leftovers()]).toEqual([1, 0, []]);
});

test('it lists each device once for 10 s, opens one, and is ready again on the way back', async () => {
  const { radio } = testSpeakers(BluetoothManager);
  const screen = openScreen(YinXiangSearch, {});
  const { state, place } = screen;
  await pass(500);
  expect(permissions.ask).toHaveBeenCalledExactlyOnceWith(['bluetooth', 'nearbyWifi'], undefined);
  for (const [id, name] of [
    ['A', 'Den'],
    ['B', ''],
    ['A', 'Later'],
    ['', 'Nobody'],
  ])
    radio.see(id!, name!);
  screen.startScan();
  await pass(9999);
  expect([state.data.map(({ name }) => name), radio.scanning]).toEqual([['Den', 'B'], true]);
  await pass(1);
  expect([state.scaning, radio.scanning]).toEqual([false, false]);

  screen.startScan();
  await pass(500);
  radio.see('C', 'Bath');
  screen.handleDevicePress(state.data[0]!);
  screen.handleDevicePress({ id: 'B' });
  place.cover(true);
  place.cover(false);
  await pass(1000);
  expect(place.opened).toEqual([['BlueYinXiangControlScreen', { lianJieMAC: 'C', deviceName: 'Bath' }]]);
  expect([state.connectingId, state.data.length, radio.scanning]).toEqual(['', 1, false]);
});

test.each([
  ['PoweredOff', 'Please enable Bluetooth first.'],
  ['PoweredOn', 'The app needs to request Bluetooth permission'],
  ['Unsupported', 'Tips: 此设备不支持蓝牙'],
] as const)('with the radio %s and no permission it says: %s', async (state, said) => {
  const { radio } = testSpeakers(BluetoothManager);
  radio.state = state;
  vi.mocked(permissions.ask).mockResolvedValue(['granted', 'denied']);
  const { question } = openScreen(YinXiangSearch, {});
  await pass(1000);
  expect(alerts[0] ? `${alerts[0].title}: ${alerts[0].message}` : question.state.scanTiShi).toContain(said);
  expect(radio.scanning).toBe(false);
});

test.each([
  [undefined, 'Unsupported'],
  [undefined, 'PoweredOn'],
  [200, 'PoweredOn'],
  [2000, 'PoweredOn'],
] as const)('closed after %s ms with the radio %s it leaves nothing behind', async (after, state) => {
  const { radio, leftovers } = testSpeakers(BluetoothManager);
  radio.state = state;
  const screen = openScreen(YinXiangSearch, {});
  if (after) await pass(after);
  screen.end();
  await pass();
  expect(leftovers()).toEqual([]);
});

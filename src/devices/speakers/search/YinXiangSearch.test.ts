import { expect, test, vi } from 'vitest';

import { permissions } from '../../../platform/permissions';
import { alerts } from '../../../shell/alerts';
import { BluetoothManager } from '../../../shell/links/BleModule';
import { openScreen } from '../../../testing/mocks';
import { setUpSpeakerTest } from '../../../testing/setUpSpeakerTest';
import { advanceTime, flushPromises } from '../../../testing/time';
import { YinXiangSearch } from './YinXiangSearch';

test('opens the screen of a stored speaker without a search or a permission request', async () => {
  const { radio, findLeftovers } = setUpSpeakerTest(BluetoothManager);
  const { navigation } = openScreen(YinXiangSearch, { lianJieMAC: 'A' });
  await advanceTime(600);
  expect(navigation.openedRoutes).toEqual([['BlueYinXiangControlScreen', { lianJieMAC: 'A', deviceName: '' }]]);
  expect([navigation.closeCount, radio.permissionRequestCount, findLeftovers()]).toEqual([1, 0, []]);
});

test('searches for 10 s, lists each device once, opens only one, and can be used again after the return', async () => {
  const { radio } = setUpSpeakerTest(BluetoothManager);
  const screen = openScreen(YinXiangSearch, {});
  const { state, navigation } = screen;
  await advanceTime(500);
  expect(permissions.request).toHaveBeenCalledExactlyOnceWith(['bluetooth', 'nearbyWifi'], undefined);
  for (const [id, name] of [
    ['A', 'Den'],
    ['B', ''],
    ['A', 'Later'],
    ['', 'Nobody'],
  ])
    radio.advertise(id!, name!);
  screen.startScan();
  await advanceTime(9999);
  expect([state.data.map(({ name }) => name), radio.scanning]).toEqual([['Den', 'B'], true]);
  await advanceTime(1);
  expect([state.scaning, radio.scanning]).toEqual([false, false]);

  screen.startScan();
  await advanceTime(500);
  radio.advertise('C', 'Bath');
  screen.handleDevicePress(state.data[0]!);
  screen.handleDevicePress({ id: 'B' });
  navigation.setCovered(true);
  navigation.setCovered(false);
  await advanceTime(1000);
  expect(navigation.openedRoutes).toEqual([['BlueYinXiangControlScreen', { lianJieMAC: 'C', deviceName: 'Bath' }]]);
  expect([state.connectingId, state.data.length, radio.scanning]).toEqual(['', 1, false]);
});

test('opens the screen for JSON messages if the speaker uses them', async () => {
  const { radio } = setUpSpeakerTest(BluetoothManager);
  const screen = openScreen(YinXiangSearch, {});
  await advanceTime(500);
  radio.advertise('J', 'Velmorax-App-26');
  screen.handleDevicePress(screen.state.data[0]!);
  expect(screen.navigation.openedRoutes).toEqual([
    ['BlueYinXiangJsonControlScreen', { lianJieMAC: 'J', deviceName: 'Velmorax-App-26' }],
  ]);
});

test.each([
  ['PoweredOff', 'Please enable Bluetooth first.'],
  ['PoweredOn', 'The app needs to request Bluetooth permission'],
  ['Unsupported', 'Tips: 此设备不支持蓝牙'],
] as const)('if Bluetooth is %s and not permitted, does not search but shows: %s', async (state, expectedText) => {
  const { radio } = setUpSpeakerTest(BluetoothManager);
  radio.state = state;
  vi.mocked(permissions.request).mockResolvedValue(['granted', 'denied']);
  const { settingsPrompt } = openScreen(YinXiangSearch, {});
  await advanceTime(1000);
  expect(alerts[0] ? `${alerts[0].title}: ${alerts[0].message}` : settingsPrompt.state.scanTiShi).toContain(
    expectedText,
  );
  expect(radio.scanning).toBe(false);
});

test.each([
  [undefined, 'Unsupported'],
  [undefined, 'PoweredOn'],
  [200, 'PoweredOn'],
  [2000, 'PoweredOn'],
] as const)('stops everything when it is closed after %s ms while Bluetooth is %s', async (after, state) => {
  const { radio, findLeftovers } = setUpSpeakerTest(BluetoothManager);
  radio.state = state;
  const screen = openScreen(YinXiangSearch, {});
  if (after) await advanceTime(after);
  screen.unmount();
  await flushPromises();
  expect(findLeftovers()).toEqual([]);
});

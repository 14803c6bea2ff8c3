/** The phone forms that no screen uses merely by opening: what they ask of the native side, and what they make of its word. */
import { expect, jest, test } from '@jest/globals';
import { AppState, DeviceEventEmitter, Linking, Platform } from 'react-native';

import PhoneNet from '../modules/phone-net';
import { clipboard } from '../src/platform/clipboard';
import { lan } from '../src/platform/network/lan';
import { onLineInDoubt } from '../src/platform/network/lineInDoubt';
import { openNetworkSettings } from '../src/platform/network/networkSettings';
import { position } from '../src/platform/position';

const settled = () => new Promise(resolve => setTimeout(resolve));

test('the line is in doubt on another network and back in front, not on the way to the back', async () => {
  const doubts = jest.fn();
  const watching = jest.spyOn(AppState, 'addEventListener');
  onLineInDoubt(doubts);
  await settled();
  doubts.mockClear();
  DeviceEventEmitter.emit('netInfo.networkStatusDidChange', { type: 'cellular', isConnected: true, details: {} });
  expect(doubts).toHaveBeenCalledTimes(1);
  const [, changed] = watching.mock.calls.at(-1)!;
  for (const state of ['background', 'active'] as const) changed(state);
  expect(doubts).toHaveBeenCalledTimes(2);
});

test('a socket hears its own datagrams, until the system takes it', async () => {
  const heard: unknown[] = [];
  await lan.open(
    null,
    18_266,
    (bytes, sender) => heard.push([...bytes], sender),
    () => heard.push('lost'),
  );
  for (const socket of [2, 1, 1]) {
    PhoneNet.emit('onDatagram', { socket, host: '10.0.0.9', port: 7001, base64: 'AQL/' });
    PhoneNet.emit('onLost', { socket });
  }
  expect(heard).toEqual([[1, 2, 255], '10.0.0.9', 'lost']);
});

test('the help for joining a network by hand: clipboard, position and settings', async () => {
  const pages: string[] = [];
  jest.spyOn(Linking, 'sendIntent').mockImplementation(async action => void pages.push(action));
  jest.spyOn(Linking, 'openSettings').mockImplementation(async () => void pages.push('the app'));
  openNetworkSettings('wifi');
  expect(pages).toEqual([Platform.OS === 'android' ? 'android.settings.WIFI_SETTINGS' : 'the app']);
  expect([await clipboard.set('12345678'), await position.available()]).toEqual([true, true]);
});

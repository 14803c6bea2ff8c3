/** The phone forms that no screen uses merely by opening: what they ask of the native side, and what they make of its word. */
import { expect, jest, test } from '@jest/globals';
import { fireEvent, render, screen } from '@testing-library/react-native';
import { AppState, DeviceEventEmitter, Linking, Platform } from 'react-native';

import PhoneNet from '../modules/phone-net';
import { clipboard } from '../src/platform/clipboard';
import { keyboard } from '../src/platform/input/keyboard';
import { lan } from '../src/platform/network/lan';
import { onLineInDoubt } from '../src/platform/network/lineInDoubt';
import { openNetworkSettings } from '../src/platform/network/networkSettings';
import { position } from '../src/platform/position';
import { NumberField } from '../src/widgets/entry/NumberField';
import { Touch } from '../src/widgets/Touch';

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

test('a field is left once: by a tap before its own work, by the next field, or with the keyboard', async () => {
  const steps: string[] = [];
  const note = (step: string) => () => void steps.push(step);
  const stop = keyboard.onGone(note('gone'));
  await render(
    <>
      <NumberField label="Start" onBlur={note('start left')} onChangeText={text => steps.push(text)} />
      <NumberField label="Stop" onFocus={note('stop entered')} onBlur={note('stop left')} />
      <Touch label="Off" onPress={note('off')} />
      <Touch label="Back" keepsKeyboard onPress={note('back')} />
    </>,
  );
  const [start, end] = [screen.getByLabelText('Start'), screen.getByLabelText('Stop')];
  expect(start.props).toMatchObject({
    selectTextOnFocus: true,
    keyboardType: Platform.OS === 'ios' ? 'numbers-and-punctuation' : 'numeric',
  });
  await fireEvent.press(screen.getByLabelText('Off'));
  await fireEvent(start, 'focus');
  await fireEvent.changeText(start, '12,5');
  await fireEvent.press(screen.getByLabelText('Off'));
  await fireEvent(start, 'blur');
  expect(steps.splice(0)).toEqual(['off', '12.5', 'start left', 'gone', 'off']);
  await fireEvent(start, 'focus');
  await fireEvent(end, 'focus');
  await fireEvent(start, 'blur');
  await fireEvent.press(screen.getByLabelText('Back'));
  expect(steps.splice(0)).toEqual(['start left', 'stop entered', 'back']);
  DeviceEventEmitter.emit('keyboardDidHide');
  await fireEvent(end, 'blur');
  expect(steps.splice(0)).toEqual(['stop left', 'gone']);
  stop();
});

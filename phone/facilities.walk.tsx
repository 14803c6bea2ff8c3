/** The phone forms that no screen uses merely by opening: what they ask of the native side, and what they make of its word. */
import { afterEach, expect, jest, test } from '@jest/globals';
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react-native';
import { File } from 'expo-file-system';
import sharing from 'expo-sharing/build/SharingNativeModule';
import * as sqlite from 'expo-sqlite';
import {
  AppState,
  type AppStateStatus,
  DeviceEventEmitter,
  Linking,
  NativeModules,
  Platform,
  StyleSheet,
  type ViewStyle,
} from 'react-native';

import PhoneDownloads from '../modules/phone-downloads';
import PhoneNet from '../modules/phone-net';
import { daoChuShuJu } from '../src/devices/kit/history/csv';
import { askForBluetooth, hasNeededLocation } from '../src/devices/kit/phone/permissions';
import { SettingsQuestion } from '../src/devices/kit/phone/SettingsQuestion';
import { TestConsole } from '../src/devices/speakers/console/TestConsole';
import { clipboard } from '../src/platform/clipboard';
import { keyboard } from '../src/platform/input/keyboard';
import { lan } from '../src/platform/network/lan';
import { onLineInDoubt } from '../src/platform/network/lineInDoubt';
import { openNetworkSettings } from '../src/platform/network/networkSettings';
import { position } from '../src/platform/position';
import { keyValue } from '../src/platform/storage/keyValue';
import { limit, orderPause } from '../src/platform/waiting';
import { alerts, answerAlert } from '../src/shell/alerts';
import { speak } from '../src/shell/i18n';
import { bleCentral } from '../src/shell/links/bleCentral';
import { NumberField } from '../src/widgets/entry/NumberField';
import { Overlay } from '../src/widgets/overlay/Overlay';
import { OverlayHost } from '../src/widgets/overlay/OverlayHost';
import { Page } from '../src/widgets/Page';
import { Slider } from '../src/widgets/slider/Slider';
import { Touch } from '../src/widgets/Touch';

speak('en');
afterEach(() => void jest.useRealTimers());
/** In ms: how far a test has moved the phone's clock. */
let ahead = 0;
const { now } = performance;
performance.now = () => now() + ahead;
const settled = (ms = 0) => new Promise(resolve => setTimeout(resolve, ms));

const tellApp = (state: AppStateStatus | 'blur' | 'focus') =>
  jest.mocked(AppState.addEventListener).mock.calls.forEach(([event, tell]) => {
    if (event === state) tell(state as never);
    else if (event === 'change' && state !== 'blur' && state !== 'focus') tell(state);
  });

test('the line is in doubt on another network and back in front, not on the way to the back', async () => {
  const doubts = jest.fn();
  onLineInDoubt(doubts);
  await settled();
  doubts.mockClear();
  DeviceEventEmitter.emit('netInfo.networkStatusDidChange', { type: 'cellular', isConnected: true, details: {} });
  expect(doubts).toHaveBeenCalledTimes(1);
  for (const state of ['background', 'active'] as const) tellApp(state);
  expect(doubts).toHaveBeenCalledTimes(2);
});

test('beside another app, or below a notice, the app gives up in time and goes on searching, and no order waits', async () => {
  const [leave, enter] = Platform.OS === 'ios' ? (['inactive', 'active'] as const) : (['blur', 'focus'] as const);
  const stopScan = jest.spyOn(NativeModules.BleManager, 'stopScan');
  const [gaveUp, ordered] = [jest.fn(), jest.fn()];
  const search = bleCentral.scan(() => undefined);
  await settled();
  jest.useFakeTimers({ doNotFake: ['performance'] });
  limit(60_000, gaveUp);
  orderPause(60_000, ordered);
  tellApp(leave);
  expect([ordered.mock.calls.length, gaveUp.mock.calls.length]).toEqual([1, 0]);
  ahead += 60_000;
  jest.advanceTimersByTime(60_000);
  tellApp(enter);
  expect([ordered.mock.calls.length, gaveUp.mock.calls.length]).toEqual([1, 1]);
  jest.useRealTimers();
  await settled();
  expect(stopScan).not.toHaveBeenCalled();
  search.remove();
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

test('a field is left once: by a tap before its own work, by the next field, with the keyboard, or without one', async () => {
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
  // Of the field before.
  DeviceEventEmitter.emit('keyboardDidHide');
  expect(steps).toEqual([]);
  hideKeyboard();
  await waitFor(() => expect(steps.splice(0)).toEqual(['stop left', 'gone']));
  await fireEvent(end, 'blur');
  // A connected keyboard never hides.
  await fireEvent(end, 'focus');
  await fireEvent(end, 'blur');
  await waitFor(() => expect(steps).toEqual(['stop entered', 'stop left', 'gone']));
  stop();
});

/** Long after a field was entered, and the app came to the front. */
function hideKeyboard() {
  ahead += 1000;
  DeviceEventEmitter.emit('keyboardDidHide');
}

test.each([
  ['the app first', ['background', 'keyboard', 'sleep', 'active']],
  ['the keyboard first', ['keyboard', 'background', 'sleep', 'active']],
  ['the keyboard once the app is back', ['background', 'sleep', 'active', 'keyboard']],
] as const)('whoever goes to another app comes back to the entry, when the phone tells of %s', async (_, steps) => {
  const left = jest.fn();
  const stop = keyboard.onGone(left);
  await render(<NumberField label="Start" onBlur={left} />);
  await fireEvent(screen.getByLabelText('Start'), 'focus');
  jest.useFakeTimers({ doNotFake: ['performance'] });
  const pass = () => {
    ahead += 1000;
    jest.advanceTimersByTime(1000);
  };
  pass();
  for (const step of steps)
    if (step === 'keyboard') DeviceEventEmitter.emit('keyboardDidHide');
    else if (step !== 'sleep') tellApp(step);
    // An Android's timers stand still until the return.
    else if (Platform.OS === 'ios') pass();
  pass();
  expect(left).not.toHaveBeenCalled();
  DeviceEventEmitter.emit('keyboardDidHide');
  pass();
  expect(left).toHaveBeenCalledTimes(2);
  stop();
});

test('an export is where its user finds it before anything is shared', async () => {
  const share = jest.spyOn(sharing, 'shareAsync').mockResolvedValue();
  await daoChuShuJu('100% #1', 'Day', [['3-7']], 'ERR00007');
  const address = share.mock.calls[0]![0];
  expect(await new File(address).text()).toBe('Company: Velmorax\r\nDay\r\n3-7\r\n');
  expect(address).toMatch(
    Platform.OS === 'ios' ? /document\/100%25%20%231\d{14}\.csv$/ : /cache\/100%25%20%231\d{14}\.csv$/,
  );
  const copies = PhoneDownloads ? jest.mocked(PhoneDownloads.save).mock.calls : [];
  const copy = [expect.stringMatching(/^100% #1\d{14}\.csv$/), 'text/csv', address];
  expect(copies).toEqual(Platform.OS === 'ios' ? [] : [copy]);

  const writing = PhoneDownloads ? jest.spyOn(PhoneDownloads, 'save') : jest.spyOn(File.prototype, 'write');
  writing.mockRejectedValueOnce(new Error('full'));
  await daoChuShuJu('', '', [], 'ERR00007');
  expect([alerts.pop()?.message, share.mock.calls.length]).toEqual(['ERR00007 Export failed', 1]);
});

test('texts stay, in a folder that an iPhone does not show', async () => {
  for (const value of ['one', 'two']) await keyValue.set('key', value);
  expect(await keyValue.get('key')).toBe('two');
  await keyValue.remove('key');
  expect(await keyValue.get('key')).toBeNull();
  expect(jest.mocked(sqlite.openDatabaseAsync).mock.calls).toEqual([
    ['keyValue.db', {}, '/app/Library/Application Support'],
  ]);
});

test('a search over Bluetooth asks for what the system guards, and listens all the time', async () => {
  const guards = { 34: /BLUETOOTH_SCAN.+BLUETOOTH_CONNECT/, 30: /ACCESS_FINE_LOCATION/, '18.0': /^$/ }[
    Platform.Version
  ]!;
  const needsLocation = Platform.Version === 30;
  const permissions = jest.spyOn(NativeModules.RNPermissions, 'requestMultiple');
  const scan = jest.spyOn(NativeModules.BleManager, 'scan');
  const available = jest.spyOn(position, 'available');
  const question = new SettingsQuestion();
  for (const _ of ['before the question', 'after it']) available.mockResolvedValueOnce(false);
  expect(await question.allowsSearch('PoweredOn')).toBe(!needsLocation);
  expect(alerts.pop()?.message).toBe(needsLocation ? 'Please enable location first.' : undefined);
  available.mockReset().mockResolvedValue(true);
  expect(await question.allowsSearch('PoweredOn')).toBe(true);
  expect(available).toHaveBeenCalledTimes(needsLocation ? 1 : 0);
  expect(permissions.mock.calls.flat(2).join()).toMatch(guards);

  const search = bleCentral.scan(() => undefined);
  await settled();
  expect(scan.mock.calls).toEqual([[expect.objectContaining({ scanMode: 2 }), expect.anything()]]);
  available.mockResolvedValueOnce(false);
  expect(await hasNeededLocation()).toBe(true);
  await settled();
  expect(scan).toHaveBeenCalledTimes(needsLocation ? 2 : 1);
  search.remove();
});

test('after a refusal the app says why it asks again, and takes a no', async () => {
  const explains = Platform.Version === 34;
  jest.spyOn(NativeModules.RNPermissions, 'shouldShowRequestRationale').mockResolvedValue(true);
  const ask = jest.spyOn(NativeModules.RNPermissions, 'requestMultiple');
  const asked = () => ask.mock.calls.splice(0).flat(2).join();
  asked();
  for (const yes of [false, true]) {
    askForBluetooth();
    await settled();
    expect(alerts.map(({ title }) => title)).toEqual(explains ? ['Bluetooth permission application'] : []);
    if (explains) answerAlert(alerts[0]!.buttons.at(yes ? -1 : 0));
    await settled();
    expect(asked()).toMatch(yes && explains ? /BLUETOOTH_SCAN.*BLUETOOTH_CONNECT/ : /^$/);
  }

  // The exact place and the rough one are one question.
  const place = { key: 'console', params: {}, isInFront: () => true, onFront: () => () => undefined };
  const bench = new TestConsole(place as never);
  bench.begin();
  await settled();
  const onAndroid = Platform.OS === 'android';
  expect(alerts.map(({ title }) => title)).toEqual(onAndroid ? ['Location access'] : []);
  if (onAndroid) answerAlert(alerts[0]!.buttons[0]);
  await settled();
  expect(asked()).toMatch(onAndroid ? /FINE_LOCATION.*COARSE_LOCATION/ : /^$/);
  bench.end();
});

test.each([
  ['up', 'may scroll', { x: 1, y: 9 }, []],
  ['sideways', 'stands still', { x: 9, y: 1 }, ['move 59', 'end 59']],
])('while a finger goes %s on a slider, the page %s', async (_, page, to, expected) => {
  const told: string[] = [];
  await render(
    <Page>
      <Slider
        label="Duty"
        value={20}
        maximumValue={100}
        onValueChange={at => told.push(`move ${at}`)}
        onSlidingComplete={at => told.push(`end ${at}`)}
      />
    </Page>,
  );
  const scrolls = () => screen.container.queryAll(({ type }) => type === 'RCTScrollView')[0]!.props.scrollEnabled;
  let holder = screen.getByLabelText('Duty');
  let finger = { x: 63, y: 20 };
  const ask = async (view: typeof holder, handler: string) => {
    const at = { pageX: 200 + finger.x, pageY: 300 + finger.y, locationX: finger.x, locationY: finger.y };
    const nativeEvent = { ...at, layout: { width: 126 } };
    const handlers = view.props as Record<string, ((event: object) => unknown) | undefined>;
    return act(async () => handlers[handler]?.({ nativeEvent }));
  };
  // A phone asks those around the view that has the finger whether they want it. A grant that says true shuts an Android
  // phone's page out; an iPhone's would go on scrolling.
  await ask(holder, 'onLayout');
  let isShutOut = await ask(holder, 'onResponderGrant');
  finger = { x: finger.x + to.x, y: finger.y + to.y };
  if (await ask(holder.parent!, 'onMoveShouldSetResponder')) {
    isShutOut = await ask(holder.parent!, 'onResponderGrant');
    await ask(holder, 'onResponderTerminate');
    holder = holder.parent!;
  }
  await ask(holder, 'onResponderMove');
  const isStill = Platform.OS === 'ios' ? !scrolls() : isShutOut;
  expect(isStill ? 'stands still' : 'may scroll').toBe(page);
  await ask(holder, isShutOut ? 'onResponderRelease' : 'onResponderTerminate');
  expect([told, scrolls()]).toEqual([expected, true]);
});

test('each step of a screen reader sets a slider', async () => {
  const set: number[] = [];
  await render(<Slider label="Duty" defaultValue={20} maximumValue={100} onSlidingComplete={at => set.push(at)} />);
  for (const actionName of ['increment', 'increment', 'decrement'])
    await fireEvent(screen.getByLabelText('Duty'), 'accessibilityAction', { nativeEvent: { actionName } });
  expect(set).toEqual([21, 22, 21]);
});

test('a dialog that has closed takes the second tap at its spot, and leaves the first key elsewhere', async () => {
  const host = (visible: boolean) => (
    <OverlayHost>
      <Overlay visible={visible}>{null}</Overlay>
    </OverlayHost>
  );
  // The shield would be gone before a busy machine has looked.
  jest.useFakeTimers({ doNotFake: ['performance'] });
  await render(host(true));
  const { onStartShouldSetResponderCapture: takes, onTouchEndCapture: lift } = screen.root!.props as {
    onStartShouldSetResponderCapture: (event: object) => boolean;
    onTouchEndCapture: () => void;
  };
  const tap = (pageX: number) => act(async () => takes({ nativeEvent: { pageX, pageY: 500 } }));
  const shield = () => StyleSheet.flatten(screen.queryByTestId('shield')?.props.style as ViewStyle | undefined);
  // It has come by itself.
  expect(await tap(100)).toBe(true);
  await act(async () => jest.runAllTimers());
  expect(shield()).toBeUndefined();
  await tap(100);
  lift();
  await screen.rerender(host(false));
  const besideColumn = (750 - 480) / 2;
  expect(shield()).toMatchObject({ left: 70 - besideColumn, top: 470, width: 60, height: 60 });
  expect([await tap(115), await tap(200), await tap(200)]).toEqual([true, false, false]);
  expect(shield()).toBeUndefined();
});

/**
 * Tests `.native` files whose code runs only after a user input or an event of the phone, and the widgets that depend
 * on them. `app.test.tsx` covers what runs when a screen opens.
 */
import { afterEach, expect, jest, test } from '@jest/globals';
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react-native';
import { requireNativeModule } from 'expo';
import { File } from 'expo-file-system';
import * as localization from 'expo-localization';
import sharing from 'expo-sharing/build/SharingNativeModule';
import * as sqlite from 'expo-sqlite';
import { runInAction } from 'mobx';
import { useState } from 'react';
import {
  AccessibilityInfo,
  AppState,
  type AppStateStatus,
  DeviceEventEmitter,
  Linking,
  NativeModules,
  Platform,
  StyleSheet,
  type TextInputProps,
  type ViewStyle,
} from 'react-native';

import PhoneDownloads from '../modules/phone-downloads';
import PhoneNet from '../modules/phone-net';
import { daoChuShuJu } from '../src/devices/kit/history/writeCsv';
import { promptForBluetoothPermission, ensureLocationForBluetooth } from '../src/devices/kit/phone/permissions';
import { PhoneSettingsPrompt } from '../src/devices/kit/phone/PhoneSettingsPrompt';
import { TestConsole } from '../src/devices/speakers/console/TestConsole';
import { YinXiangJsonControl } from '../src/devices/speakers/json/YinXiangJsonControl';
import { clipboard } from '../src/platform/clipboard';
import { keepDisplayOn } from '../src/platform/display/keepDisplayOn';
import { keyboard } from '../src/platform/input/keyboard';
import { userInput } from '../src/platform/input/userInput';
import { lan } from '../src/platform/network/lan';
import { onPossibleDisconnect } from '../src/platform/network/onPossibleDisconnect';
import { openNetworkSettings } from '../src/platform/network/openNetworkSettings';
import { phone } from '../src/platform/phone';
import { position } from '../src/platform/position';
import { keyValue } from '../src/platform/storage/keyValue';
import { startTimeout, delayCommand } from '../src/platform/timers';
import { alerts, answerAlert } from '../src/shell/alerts';
import { DateUtils } from '../src/shell/dates';
import { setLanguage } from '../src/shell/i18n';
import { bleCentral } from '../src/shell/links/BleCentral';
import { ChartWebView } from '../src/widgets/charts/ChartWebView';
import { Field } from '../src/widgets/entry/Field';
import { NumberField } from '../src/widgets/entry/NumberField';
import { Overlay } from '../src/widgets/overlay/Overlay';
import { OverlayHost } from '../src/widgets/overlay/OverlayHost';
import { openScreens, toast } from '../src/widgets/overlay/overlays';
import { Page } from '../src/widgets/Page';
import { Slider } from '../src/widgets/slider/Slider';
import { Touch } from '../src/widgets/Touch';
import { WheelColumn } from '../src/widgets/wheels/WheelColumn';
import { watchTimeZone } from '../src/watchTimeZone';

setLanguage('en');
afterEach(async () => {
  jest.useRealTimers();
  await cleanup();
});
/** How far the tests have moved `performance.now()` forward, in ms. */
let clockOffset = 0;
const { now } = performance;
performance.now = () => now() + clockOffset;
const wait = (ms = 0) => new Promise(resolve => setTimeout(resolve, ms));

const emitAppState = (state: AppStateStatus | 'blur' | 'focus') =>
  jest.mocked(AppState.addEventListener).mock.calls.forEach(([event, listener]) => {
    if (event === state) listener(state as never);
    else if (event === 'change' && state !== 'blur' && state !== 'focus') listener(state);
  });

test('reports a possible disconnect when the network changes and when the app returns, but not in the background', async () => {
  const listener = jest.fn();
  const changeNetwork = (type: string) =>
    DeviceEventEmitter.emit('netInfo.networkStatusDidChange', { type, isConnected: true, details: {} });
  onPossibleDisconnect(listener);
  await wait();
  listener.mockClear();
  changeNetwork('cellular');
  expect(listener).toHaveBeenCalledTimes(1);
  emitAppState('background');
  changeNetwork('wifi');
  expect(listener).toHaveBeenCalledTimes(1);
  emitAppState('active');
  expect(listener).toHaveBeenCalledTimes(2);
});

test('when the app loses the focus, it sends delayed commands at once, and its timeouts and Bluetooth scans go on', async () => {
  const [leaveState, returnState] =
    Platform.OS === 'ios' ? (['inactive', 'active'] as const) : (['blur', 'focus'] as const);
  const stopScan = jest.spyOn(NativeModules.BleManager, 'stopScan');
  const [onTimeout, sendCommand] = [jest.fn(), jest.fn()];
  const subscription = bleCentral.scan(() => undefined);
  await wait();
  jest.useFakeTimers({ doNotFake: ['performance'] });
  startTimeout(60_000, onTimeout);
  delayCommand(60_000, sendCommand);
  emitAppState(leaveState);
  expect([sendCommand.mock.calls.length, onTimeout.mock.calls.length]).toEqual([1, 0]);
  clockOffset += 60_000;
  jest.advanceTimersByTime(60_000);
  emitAppState(returnState);
  expect([sendCommand.mock.calls.length, onTimeout.mock.calls.length]).toEqual([1, 1]);
  jest.useRealTimers();
  await wait();
  expect(stopScan).not.toHaveBeenCalled();
  subscription.remove();
});

test('the screen reader says each toast once, and only after the return if it appears in the background', async () => {
  const announce = jest.mocked(AccessibilityInfo.announceForAccessibilityWithOptions);
  const takeAnnouncements = () => announce.mock.calls.splice(0).map(([text]) => text);
  await render(<OverlayHost>{null}</OverlayHost>);
  jest.useFakeTimers();
  for (const text of ['Not saved', 'Not saved', 'Saved']) await act(() => toast(text));
  expect(takeAnnouncements()).toEqual(['Not saved', 'Not saved', 'Saved']);
  emitAppState('background');
  for (const text of ['Upgrading...', 'Upgrade failed']) await act(() => toast(text));
  expect(takeAnnouncements()).toEqual([]);
  await act(() => emitAppState('active'));
  await act(() => void jest.runOnlyPendingTimers());
  expect(takeAnnouncements()).toEqual(['Upgrade failed']);
});

test.each([
  ['as soon as it needs an offset that is not cached', true, 0],
  ['only after a restart', false, 1],
])(
  'after a flight, the app uses the new time zone, even if Hermes notices it %s',
  async (_, noticesChange, restarts) => {
    const restart = jest.spyOn(phone, 'restartApp').mockReturnValue();
    const getCalendars = jest.spyOn(localization, 'getCalendars');
    const changePhoneZone = (timeZone: string) => getCalendars.mockReturnValue([{ timeZone } as localization.Calendar]);
    // Hermes compares its time zone with the phone's only for dates that aren't cached, and applies it from the next
    // call on.
    let [offset, nextOffset] = [-480, -480];
    const cachedYears = new Set([new Date().getUTCFullYear()]);
    jest.spyOn(Date.prototype, 'getTimezoneOffset').mockImplementation(function (this: Date) {
      offset = nextOffset;
      const year = this.getUTCFullYear();
      if (noticesChange && !cachedYears.has(year)) nextOffset = -540;
      cachedYears.add(year);
      return offset;
    });
    jest.useFakeTimers({ doNotFake: ['performance'] });
    const returnToApp = () => {
      for (const state of ['background', 'active'] as const) emitAppState(state);
      jest.advanceTimersByTime(1000);
    };
    const showScreen = (key: string) => runInAction(() => (openScreens.front = key));

    changePhoneZone('Asia/Shanghai');
    const stopWatching = watchTimeZone();
    returnToApp();
    expect(DateUtils.getTimezone()).toBe(8);
    changePhoneZone('Asia/Tokyo');
    showScreen('TimeClock-1');
    returnToApp();
    expect([DateUtils.getTimezone(), restart.mock.calls.length]).toEqual([noticesChange ? 9 : 8, 0]);
    // The user goes back to the device list. A restart could now lose the last command.
    userInput.recordInput();
    showScreen('WoDeSheBeiIndexScreen-1');
    jest.advanceTimersByTime(9000);
    expect(restart).not.toHaveBeenCalled();
    jest.advanceTimersByTime(9000);
    expect(restart).toHaveBeenCalledTimes(restarts);
    stopWatching();

    // After the restart, the app doesn't restart again for the same time zone, whatever Hermes says.
    const stopWatchingAgain = watchTimeZone();
    returnToApp();
    expect(restart).toHaveBeenCalledTimes(restarts);
    stopWatchingAgain();
    jest.restoreAllMocks();
  },
);

test('a socket receives only its own datagrams, and none after the system has closed it', async () => {
  const received: unknown[] = [];
  await lan.open(
    null,
    18_266,
    (bytes, sender) => received.push([...bytes], sender),
    () => received.push('lost'),
  );
  for (const socket of [2, 1, 1]) {
    PhoneNet.emit('onDatagram', { socket, host: '10.0.0.9', port: 7001, base64: 'AQL/' });
    PhoneNet.emit('onLost', { socket });
  }
  expect(received).toEqual([[1, 2, 255], '10.0.0.9', 'lost']);
});

test('keeps the display on until all operations have ended, also if the window was closed during an earlier one', async () => {
  jest.spyOn(console, 'log').mockReturnValue();
  const { display } = requireNativeModule<{ display: { staysOn: boolean; hasWindow: boolean } }>('ExpoKeepAwake');
  for (const hasWindow of [false, true]) {
    const releases = [keepDisplayOn(), keepDisplayOn()];
    await wait();
    expect(display.staysOn).toBe(true);
    releases[0]!();
    releases[0]!();
    await wait();
    expect(display.staysOn).toBe(true);
    display.hasWindow = hasWindow;
    releases[1]!();
    await wait();
    if (!hasWindow) Object.assign(display, { hasWindow: true, staysOn: false });
    expect(display.staysOn).toBe(false);
  }
});

test('opens the network settings, copies a text, and knows whether the position is available', async () => {
  const openedPages: string[] = [];
  jest.spyOn(Linking, 'sendIntent').mockImplementation(async action => void openedPages.push(action));
  jest.spyOn(Linking, 'openSettings').mockImplementation(async () => void openedPages.push('the app'));
  openNetworkSettings('wifi');
  expect(openedPages).toEqual([Platform.OS === 'android' ? 'android.settings.WIFI_SETTINGS' : 'the app']);
  expect([await clipboard.set('12345678'), await position.isAvailable()]).toEqual([true, true]);
});

test('runs `onBlur` of a text field only once, and before the action of the button that ends the typing', async () => {
  const events: string[] = [];
  const createEventLogger = (event: string) => () => void events.push(event);
  const unsubscribe = keyboard.onHidden(createEventLogger('keyboard hidden'));
  await render(
    <>
      <NumberField label="Start" onBlur={createEventLogger('start left')} onChangeText={text => events.push(text)} />
      <NumberField label="Stop" onFocus={createEventLogger('stop entered')} onBlur={createEventLogger('stop left')} />
      <Touch label="Off" onPress={createEventLogger('off')} />
      <Touch label="Back" keepsKeyboard onPress={createEventLogger('back')} />
    </>,
  );
  const [startField, stopField] = [screen.getByLabelText('Start'), screen.getByLabelText('Stop')];
  expect(startField.props).toMatchObject({
    selectTextOnFocus: true,
    keyboardType: Platform.OS === 'ios' ? 'numbers-and-punctuation' : 'numeric',
  });
  await fireEvent.press(screen.getByLabelText('Off'));
  await fireEvent(startField, 'focus');
  await fireEvent.changeText(startField, '12,5');
  await fireEvent.press(screen.getByLabelText('Off'));
  await fireEvent(startField, 'blur');
  expect(events.splice(0)).toEqual(['off', '12.5', 'start left', 'keyboard hidden', 'off']);
  await fireEvent(startField, 'focus');
  await fireEvent(stopField, 'focus');
  await fireEvent(startField, 'blur');
  await fireEvent.press(screen.getByLabelText('Back'));
  expect(events.splice(0)).toEqual(['start left', 'stop entered', 'back']);
  // The phone reports late that the keyboard was hidden. Meanwhile, the next field has the focus.
  DeviceEventEmitter.emit('keyboardDidHide');
  expect(events).toEqual([]);
  hideKeyboard();
  await waitFor(() => expect(events.splice(0)).toEqual(['stop left', 'keyboard hidden']));
  await fireEvent(stopField, 'blur');
  // With a connected hardware keyboard, `keyboardDidHide` never comes.
  await fireEvent(stopField, 'focus');
  await fireEvent(stopField, 'blur');
  await waitFor(() => expect(events).toEqual(['stop entered', 'stop left', 'keyboard hidden']));
  unsubscribe();
});

test('selects the old text when a dialog opens, but not again when the text changes or the user moves the cursor', async () => {
  const setSelection = jest.fn();
  const renderField = (text: string) => <Field autoFocus selectTextOnFocus label="Name" value={text} />;
  const focusField = (text: string) =>
    fireEvent(screen.getByLabelText('Name'), 'focus', { target: { setSelection }, nativeEvent: { text } });
  await render(renderField('Relay'));
  await focusField('Relay');
  await screen.rerender(renderField('Relay 2'));
  await fireEvent(screen.getByLabelText('Name'), 'blur');
  await focusField('Relay 2');
  // Android selects the text by itself. An iPhone does so only after a tap.
  expect(setSelection.mock.calls).toEqual(Platform.OS === 'ios' ? [[0, 5]] : []);
});

test('the pinyin of a name may be longer than the name, and a name that is too long is shortened', async () => {
  // Android's keyboards don't put the Latin letters of an unfinished character into the field.
  if (Platform.OS === 'android') return;
  setLanguage('zh');
  let name = '';
  const NameField = () => {
    const [text, setText] = useState('');
    name = text;
    return <Field label="Name" placeholder="Name of the timer" maxLength={15} value={text} onChangeText={setText} />;
  };
  await render(<NameField />);
  const getProps = () => screen.getByLabelText('Name').props as TextInputProps;
  /** Types like the phone, which never accepts more than `maxLength`. Returns what the field shows afterwards. */
  const type = async (text: string) => {
    await fireEvent.changeText(screen.getByLabelText('Name'), text.slice(0, getProps().maxLength));
    return getProps().value;
  };
  const emptyStyle = StyleSheet.flatten(getProps().style);
  const pinyin = 'zhuanzhuxuexiyingyu';
  for (const letters of ['z', 'zh', pinyin]) expect(await type(letters)).toBe(letters);
  // A change of the font would end the input of the character.
  expect(StyleSheet.flatten(getProps().style)).toEqual(emptyStyle);
  expect([await type('专注学习英语'), name]).toEqual(['专注学习英语', '专注学习英语']);

  const longName = '专注学习英语每天一小时加油👍吧';
  const shortName = '专注学习英语每天一小时加油👍';
  expect([await type(longName), name]).toEqual([shortName, shortName]);
  expect([await type(`${shortName}ba`), name]).toEqual([`${shortName}ba`, shortName]);
  await fireEvent(screen.getByLabelText('Name'), 'endEditing');
  expect([getProps().value, name]).toEqual([shortName, shortName]);

  // An English text ends at the limit while the user types, so that nobody believes that the rest will be saved.
  setLanguage('en');
  await type('');
  expect([await type('Living room lamp'), name]).toEqual(['Living room lam', 'Living room lam']);
});

/** Hides the keyboard. Moves the clock first, because the app ignores this event right after a change of focus. */
function hideKeyboard() {
  clockOffset += 1000;
  DeviceEventEmitter.emit('keyboardDidHide');
}

test.each([
  ['the background first', ['background', 'keyboard', 'sleep', 'active']],
  ['the keyboard first', ['keyboard', 'background', 'sleep', 'active']],
  ['the keyboard only after the return', ['background', 'sleep', 'active', 'keyboard']],
] as const)('switching to another app does not end the typing, if the phone reports %s', async (_, steps) => {
  const onLeave = jest.fn();
  const unsubscribe = keyboard.onHidden(onLeave);
  await render(<NumberField label="Start" onBlur={onLeave} />);
  await fireEvent(screen.getByLabelText('Start'), 'focus');
  jest.useFakeTimers({ doNotFake: ['performance'] });
  const advanceOneSecond = () => {
    clockOffset += 1000;
    jest.advanceTimersByTime(1000);
  };
  advanceOneSecond();
  for (const step of steps) {
    if (step === 'keyboard') DeviceEventEmitter.emit('keyboardDidHide');
    else if (step === 'sleep') {
      // Android stops the timers of an app in the background.
      if (Platform.OS === 'ios') advanceOneSecond();
    } else emitAppState(step);
  }
  advanceOneSecond();
  expect(onLeave).not.toHaveBeenCalled();
  DeviceEventEmitter.emit('keyboardDidHide');
  advanceOneSecond();
  expect(onLeave).toHaveBeenCalledTimes(2);
  unsubscribe();
});

test('saves an export where the user can find it, and shares it only if that worked', async () => {
  const share = jest.spyOn(sharing, 'shareAsync').mockResolvedValue();
  await daoChuShuJu('100% #1 [2]', 'Day', [['3-7']], 'ERR00007');
  const fileUrl = share.mock.calls[0]![0];
  expect(await new File(fileUrl).text()).toBe('Company: Velmorax\r\nDay\r\n3-7\r\n');
  expect(fileUrl).toMatch(
    Platform.OS === 'ios' ? /document\/100%25%20%231%20_2_\d{14}\.csv$/ : /cache\/100%25%20%231%20_2_\d{14}\.csv$/,
  );
  const savedCopies = PhoneDownloads ? jest.mocked(PhoneDownloads.save).mock.calls : [];
  const expectedCopy = [expect.stringMatching(/^100% #1 _2_\d{14}\.csv$/), 'text/csv', fileUrl];
  expect(savedCopies).toEqual(Platform.OS === 'ios' ? [] : [expectedCopy]);

  const writeSpy = PhoneDownloads ? jest.spyOn(PhoneDownloads, 'save') : jest.spyOn(File.prototype, 'write');
  writeSpy.mockRejectedValueOnce(new Error('full'));
  await daoChuShuJu('', '', [], 'ERR00007');
  expect([alerts.pop()?.message, share.mock.calls.length]).toEqual(['ERR00007 Export failed', 1]);
});

test('stores texts in a folder that an iPhone does not show to the user', async () => {
  for (const value of ['one', 'two']) await keyValue.set('key', value);
  expect(await keyValue.get('key')).toBe('two');
  await keyValue.remove('key');
  expect(await keyValue.get('key')).toBeNull();
  expect(jest.mocked(sqlite.openDatabaseAsync).mock.calls).toEqual([
    ['keyValue.db', {}, '/app/Library/Application Support'],
  ]);
});

/** Loads the app's storage again, as each start of the app does. */
async function restartStorage(): Promise<typeof import('../src/shell/storage')> {
  let areas!: typeof import('../src/shell/storage');
  await jest.isolateModulesAsync(async () => {
    areas = await import('../src/shell/storage');
    // The first access loads the database library, which must happen here.
    await areas.storage.load({ key: '' }).catch(() => undefined);
  });
  return areas;
}

test('signs out after a new installation, but not after an update or while the database is locked or damaged', async () => {
  const secretKeys = ['submitLogin', 'lastLoginUser', 'wifiPasswordHistory'];
  const longText = 'text'.repeat(500);
  const loadSecrets = async () => {
    const { storage } = await restartStorage();
    const loaded = secretKeys.map(key => storage.load({ key }).catch((error: Error) => error.name));
    return (await Promise.all(loaded)).map(text => (text === longText ? 'stored' : text));
  };
  const { storage } = await restartStorage();
  for (const key of secretKeys) await storage.save({ key, data: longText, expires: null });
  expect(await loadSecrets()).toEqual(['stored', 'stored', 'stored']);

  jest.spyOn(console, 'error').mockReturnValue();
  const query = jest.spyOn(await sqlite.openDatabaseAsync('keyValue.db'), 'getAllAsync');
  for (const failureCount of [1, Infinity]) {
    let callCount = 0;
    query.mockImplementation(async () => {
      if (callCount++ < failureCount) throw new Error('database is locked');
      return [{}];
    });
    expect(await loadSecrets()).toEqual(['stored', 'stored', 'stored']);
  }

  await sqlite.deleteDatabaseAsync('keyValue.db');
  expect(await loadSecrets()).toEqual(['NotFoundError', 'NotFoundError', 'NotFoundError']);
});

test('only chats and speakers are in the database that Android copies to the next phone', async () => {
  const areas = await restartStorage();
  for (const [key, area] of Object.entries(areas))
    if (typeof area === 'object') await area.save({ key, data: 'new', expires: null });
  const copiedDatabase = await sqlite.openDatabaseAsync('copied.db');
  expect(await copiedDatabase.getAllAsync('SELECT key FROM texts ORDER BY key', [])).toEqual([
    { key: 'userBlueDevicesStorageDB' },
    { key: 'userMessageStorageDB' },
  ]);

  // Earlier versions stored them with everything else.
  const { userMessageStorageDB, userLangStorageDB } = areas;
  await userLangStorageDB.save({ key: 'chat', data: 'old', expires: null });
  expect(await userMessageStorageDB.load({ key: 'chat' })).toBe('old');
  await userMessageStorageDB.remove({ key: 'chat' });
  await expect(userMessageStorageDB.load({ key: 'chat' })).rejects.toThrow('chat');
});

test('a Bluetooth search asks for the permissions that this system version requires, and scans without pauses', async () => {
  const expectedPermissions = { 34: /BLUETOOTH_SCAN.+BLUETOOTH_CONNECT/, 30: /ACCESS_FINE_LOCATION/, '18.0': /^$/ }[
    Platform.Version
  ]!;
  const needsLocation = Platform.Version === 30;
  const permissions = jest.spyOn(NativeModules.RNPermissions, 'requestMultiple');
  const scan = jest.spyOn(NativeModules.BleManager, 'scan');
  const available = jest.spyOn(position, 'isAvailable');
  const settingsPrompt = new PhoneSettingsPrompt();
  // The app checks this twice: before and after it asks for the location permission.
  available.mockResolvedValueOnce(false).mockResolvedValueOnce(false);
  expect(await settingsPrompt.ensureBluetoothReady('PoweredOn')).toBe(!needsLocation);
  expect(alerts.pop()?.message).toBe(needsLocation ? 'Please enable location first.' : undefined);
  available.mockReset().mockResolvedValue(true);
  expect(await settingsPrompt.ensureBluetoothReady('PoweredOn')).toBe(true);
  expect(available).toHaveBeenCalledTimes(needsLocation ? 1 : 0);
  expect(permissions.mock.calls.flat(2).join()).toMatch(expectedPermissions);

  const subscription = bleCentral.scan(() => undefined);
  await wait();
  expect(scan.mock.calls).toEqual([[expect.objectContaining({ scanMode: 2 }), expect.anything()]]);
  available.mockResolvedValueOnce(false);
  expect(await ensureLocationForBluetooth()).toBe(true);
  await wait();
  expect(scan).toHaveBeenCalledTimes(needsLocation ? 2 : 1);
  subscription.remove();
});

test('after a refusal, explains why it needs the permission, and asks again only if the user agrees', async () => {
  const needsExplanation = Platform.Version === 34;
  jest.spyOn(NativeModules.RNPermissions, 'shouldShowRequestRationale').mockResolvedValue(true);
  const requestSpy = jest.spyOn(NativeModules.RNPermissions, 'requestMultiple');
  const takeRequestedPermissions = () => requestSpy.mock.calls.splice(0).flat(2).join();
  takeRequestedPermissions();
  for (const isExplanationAccepted of [false, true]) {
    promptForBluetoothPermission();
    await wait();
    expect(alerts.map(({ title }) => title)).toEqual(needsExplanation ? ['Bluetooth permission application'] : []);
    if (needsExplanation) answerAlert(alerts[0]!.buttons.at(isExplanationAccepted ? -1 : 0));
    await wait();
    expect(takeRequestedPermissions()).toMatch(
      isExplanationAccepted && needsExplanation ? /BLUETOOTH_SCAN.*BLUETOOTH_CONNECT/ : /^$/,
    );
  }

  // The precise and the approximate location need only one explanation.
  const navigation = { key: 'console', params: {}, isFocused: () => true, onFocusChange: () => () => undefined };
  const testConsole = new TestConsole(navigation as never);
  testConsole.mount();
  await wait();
  const isAndroid = Platform.OS === 'android';
  expect(alerts.map(({ title }) => title)).toEqual(isAndroid ? ['Location access'] : []);
  if (isAndroid) answerAlert(alerts[0]!.buttons[0]);
  await wait();
  expect(takeRequestedPermissions()).toMatch(isAndroid ? /FINE_LOCATION.*COARSE_LOCATION/ : /^$/);
  testConsole.unmount();
});

test('a speaker accepts commands as soon as it is connected', async () => {
  const write = jest.spyOn(NativeModules.BleManager, 'write');
  const params = { lianJieMAC: 'speaker', deviceName: null };
  const navigation = { key: 'speaker', params, isFocused: () => true, onFocusChange: () => () => undefined };
  const speaker = new YinXiangJsonControl(navigation as never);
  speaker.mount();
  await waitFor(() => expect(write).toHaveBeenCalled());
  write.mockClear();
  speaker.skipTrack('next');
  await wait();
  expect([speaker.state.errText, write.mock.calls]).toEqual([
    '',
    [['speaker', 'a7f0', 'a7f1', expect.anything(), 512, expect.anything()]],
  ]);
  speaker.unmount();
});

test.each([
  ['up', 'may scroll', { x: 1, y: 9 }, []],
  ['sideways', 'stands still', { x: 9, y: 1 }, ['move 59', 'end 59']],
])('while a finger moves %s on a slider, the page %s', async (_, expectedBehavior, movement, expectedEvents) => {
  const sliderEvents: string[] = [];
  await render(
    <Page>
      <Slider
        label="Duty"
        value={20}
        maximumValue={100}
        onValueChange={value => sliderEvents.push(`move ${value}`)}
        onSlidingComplete={value => sliderEvents.push(`end ${value}`)}
      />
    </Page>,
  );
  const isScrollEnabled = () =>
    screen.container.queryAll(({ type }) => type === 'RCTScrollView')[0]!.props.scrollEnabled;
  let responder = screen.getByLabelText('Duty');
  let touch = { x: 63, y: 20 };
  const callHandler = async (view: typeof responder, handler: string) => {
    const coordinates = { pageX: 200 + touch.x, pageY: 300 + touch.y, locationX: touch.x, locationY: touch.y };
    const nativeEvent = { ...coordinates, layout: { width: 126 } };
    const handlers = view.props as Record<string, ((event: object) => unknown) | undefined>;
    return act(async () => handlers[handler]?.({ nativeEvent }));
  };
  // Like a phone, ask the parent view at each movement whether it takes over the touch. If `onResponderGrant` returns
  // true, the page can't scroll on Android. iOS ignores the returned value.
  await callHandler(responder, 'onLayout');
  let isScrollBlocked = await callHandler(responder, 'onResponderGrant');
  touch = { x: touch.x + movement.x, y: touch.y + movement.y };
  if (await callHandler(responder.parent!, 'onMoveShouldSetResponder')) {
    isScrollBlocked = await callHandler(responder.parent!, 'onResponderGrant');
    await callHandler(responder, 'onResponderTerminate');
    responder = responder.parent!;
  }
  await callHandler(responder, 'onResponderMove');
  const isStill = Platform.OS === 'ios' ? !isScrollEnabled() : isScrollBlocked;
  expect(isStill ? 'stands still' : 'may scroll').toBe(expectedBehavior);
  await callHandler(responder, isScrollBlocked ? 'onResponderRelease' : 'onResponderTerminate');
  expect([sliderEvents, isScrollEnabled()]).toEqual([expectedEvents, true]);
});

test('a chart whose process the phone has ended in the background gets a new web view when the app returns', async () => {
  await render(<ChartWebView option={{}} />);
  const findWebView = () => screen.container.queryAll(({ type }) => type === 'RNCWebView')[0];
  // The library creates this function once for each web view.
  const getIdentity = () => findWebView()?.props.onShouldStartLoadWithRequest as unknown;
  await waitFor(() => expect(getIdentity()).toBeDefined());
  const firstWebView = getIdentity();
  emitAppState('background');
  await fireEvent(findWebView()!, Platform.OS === 'ios' ? 'contentProcessDidTerminate' : 'renderProcessGone');
  expect(getIdentity()).toBe(firstWebView);
  await act(async () => emitAppState('active'));
  expect(getIdentity()).not.toBe(firstWebView);
});

test('a screen reader changes sliders and wheels step by step', async () => {
  const values: number[] = [];
  const selectValue = (value: number) => void values.push(value);
  await render(
    <>
      <Slider label="Duty" defaultValue={20} maximumValue={100} onSlidingComplete={selectValue} />
      <WheelColumn label="Hour" value={7} last={23} onChange={selectValue} />
    </>,
  );
  for (const label of ['Duty', 'Hour']) {
    const { accessible, role, accessibilityRole } = screen.getByLabelText(label).props;
    // VoiceOver sends these actions only to views with this trait. React Native derives it from `role`, if there is
    // one.
    expect([accessible, role ?? accessibilityRole]).toEqual([true, 'adjustable']);
    for (const actionName of ['increment', 'increment', 'decrement'])
      await fireEvent(screen.getByLabelText(label), 'accessibilityAction', { nativeEvent: { actionName } });
  }
  expect(values).toEqual([21, 22, 21, 8, 8, 6]);
});

test('after a dialog has closed, ignores a second tap at the same place, but no tap elsewhere', async () => {
  const renderHost = (visible: boolean) => (
    <OverlayHost>
      <Overlay visible={visible}>{null}</Overlay>
    </OverlayHost>
  );
  // On a busy machine, the shield would be lowered before the test has checked it.
  jest.useFakeTimers({ doNotFake: ['performance'] });
  await render(renderHost(true));
  const { onStartShouldSetResponderCapture: captureTouch, onTouchEndCapture: endTouch } = screen.root!.props as {
    onStartShouldSetResponderCapture: (event: object) => boolean;
    onTouchEndCapture: () => void;
  };
  const tap = (pageX: number) => act(async () => captureTouch({ nativeEvent: { pageX, pageY: 500 } }));
  const getShieldStyle = () => StyleSheet.flatten(screen.queryByTestId('shield')?.props.style as ViewStyle | undefined);
  // The dialog opened without a tap of the user, so the first tap is ignored everywhere.
  expect(await tap(100)).toBe(true);
  await act(async () => jest.runAllTimers());
  expect(getShieldStyle()).toBeUndefined();
  await tap(100);
  endTouch();
  await screen.rerender(renderHost(false));
  const columnMargin = (750 - 480) / 2;
  expect(getShieldStyle()).toMatchObject({ left: 70 - columnMargin, top: 470, width: 60, height: 60 });
  expect([await tap(115), await tap(200), await tap(200)]).toEqual([true, false, false]);
  expect(getShieldStyle()).toBeUndefined();
});

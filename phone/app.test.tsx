/** Phone tests of the whole app with a sandbox: the start, the sign-in, the device list, a command, and every route. */
import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync } from 'node:fs';
import { format } from 'node:util';

import { afterAll, afterEach, beforeAll, expect, jest, test } from '@jest/globals';
import {
  type ParamListBase,
  StackActions,
  useNavigationContainerRef as getAppNavigation,
} from '@react-navigation/native';
import { act, configure, fireEvent, render, screen, userEvent, waitFor, within } from '@testing-library/react-native';
import { autorun } from 'mobx';
import { DeviceEventEmitter, Platform, StyleSheet } from 'react-native';
import { State } from 'react-native-gesture-handler';

import type { SandboxDevice } from '../sandbox/types.mts';
import type { DeviceRecord } from '../src/devices/record';
import type { RouteName } from '../src/navigation/routes';
import { screens } from '../src/screens';
import { createRouteParams } from './routeParams';

// Lets the app use this navigation object, so that the tests can open and close screens too.
jest.mock('@react-navigation/native', () => {
  const actual = jest.requireActual<typeof import('@react-navigation/native')>('@react-navigation/native');
  const navigation = actual.createNavigationContainerRef();
  return { ...actual, useNavigationContainerRef: () => navigation };
});
const navigation = getAppNavigation<ParamListBase>();

// How long a test waits for a change of the screen, in ms. The first run needs so long, because each screen is compiled
// when a test opens it.
configure({ asyncUtilTimeout: 90_000 });
const user = userEvent.setup();
const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));

/** Warnings that only development builds log, and that are no problem here. */
const harmlessWarnings = /\[Reanimated\] (Dependencies should only|animatedRef is not initialized)/;
/** All other warnings and errors since the last check. */
const problems: string[] = [];

const nativeStyles = {
  ...jest.requireActual<{ default: object }>('react-native/Libraries/Components/View/ReactNativeStyleAttributes')
    .default,
  // React Navigation sets this style on all platforms.
  visibility: true,
};
const webStyleValue = /^(fixed|sticky|grid|calc\(.*|[\d.]+(px|r?em|v[hw]))$/;
/**
 * Finds elements and styles on the open screens that only browsers support. Phones ignore most of these without a
 * warning.
 */
const findWebOnlyFeatures = () =>
  screen.container
    .queryAll(() => true)
    .flatMap(({ type, props }) => [
      ...(/^[a-z]/.test(type) ? [`<${type}>`] : []),
      ...Object.entries(StyleSheet.flatten(props.style) ?? {})
        .filter(([key, value]) => !(key in nativeStyles) || webStyleValue.test(String(value)))
        .map(([key, value]) => `${key}: ${String(value)}`),
    ]);
/** Returns all problems since the last check. Every test expects none. */
const collectProblems = () => [...problems.splice(0), ...new Set(findWebOnlyFeatures())];

const setIntervalSpy = jest.spyOn(globalThis, 'setInterval');
let sandbox: ChildProcess;
let records: DeviceRecord[];

beforeAll(async () => {
  sandbox = fork('phone/sandbox.mts', { execArgv: ['--import', 'tsx'] });
  const [url] = (await once(sandbox, 'message')) as [string];
  const devices = (await (await fetch(`${url}/sandbox/devices`)).json()) as SandboxDevice[];
  records = devices.flatMap(({ record }) => (record.businessId ? record : []));
  // `src/shell/settings.ts` reads this variable when it is loaded. So import the app only after setting it.
  process.env.EXPO_PUBLIC_SANDBOX = url;
  jest.spyOn(console, 'log').mockImplementation(() => undefined);
  for (const level of ['warn', 'error'] as const)
    jest.spyOn(console, level).mockImplementation((...args) => {
      if (!harmlessWarnings.test(format(...args))) problems.push(format(...args));
    });
  const { App } = await import('../src/App');
  await render(<App />);

  await user.press(await screen.findByText('agree'));
  await user.paste(screen.getByLabelText('phone,account'), '13800138000');
  await user.paste(screen.getByPlaceholderText(/your password/), '123456');
  await user.press(screen.getByTestId('login'));
  await screen.findByTestId('tile-A4:C1:38:00:00:01');
});
afterEach(async () => {
  if (navigation.getRootState()?.index) navigation.dispatch(StackActions.popToTop());
  const { alerts, answerAlert } = await import('../src/shell/alerts');
  while (alerts.length) answerAlert();
});
afterAll(async () => {
  await screen.unmount();
  // The app never stops its own intervals. They would keep the test process running.
  for (const { value } of setIntervalSpy.mock.results) clearInterval(value as number);
  sandbox.disconnect();
  await once(sandbox, 'exit');
  await pause(500);
});

test('opens a relay from the device list, and switches it', async () => {
  const tile = within(await screen.findByTestId('tile-A4:C1:38:00:00:01'));
  await tile.findByRole('switch', { checked: true });
  await screens.SheBeiCaoZuo();
  const { activeShields } = await import('../src/widgets/overlay/shield');
  const shieldStates: boolean[] = [];
  const stopObserving = autorun(() => shieldStates.push(activeShields.has('slide')));
  await user.press(tile.getAllByRole('button')[0]!);
  // While a screen slides in, a shield blocks taps. It must be removed after the animation, long before its timeout.
  await waitFor(() => expect(shieldStates).toEqual([false, true, false]), { timeout: 1000 });
  stopObserving();
  const waitForRelay = (checked: boolean) =>
    waitFor(() => expect(screen.getByTestId('relay').props.accessibilityState).toMatchObject({ checked }));
  await waitForRelay(true);
  await user.press(screen.getByTestId('relay'));
  await waitForRelay(false);
  expect(collectProblems()).toEqual([]);
});

test.each(['Notice', 'Guide', 'WoDe', 'WoDeSheBei'])('shows the tab %s', async tab => {
  await user.press(await screen.findByTestId(`tab-${tab}`));
  await pause(1000);
  expect(collectProblems()).toEqual([]);
});

test('the bars at the bottom make room for the open keyboard', async () => {
  const route = 'SheBeiCaoZuoIndexQunKongScreen';
  navigation.navigate<string>(route, createRouteParams(route, records));
  await screen.findByText('Batch Ctrl');
  const countBars = () =>
    screen.queryAllByText('Batch Ctrl').length +
    screen.queryAllByTestId('tab-WoDe', { includeHiddenElements: true }).length;
  const barCounts = [countBars()];
  for (const event of ['keyboardDidShow', 'keyboardDidHide']) {
    await act(async () => DeviceEventEmitter.emit(event));
    barCounts.push(countBars());
  }
  expect(barCounts).toEqual([2, 0, 2]);
});

test('a screen reader reaches the handle that moves a category, and moves it', async () => {
  navigation.navigate('FenLeiGuanLiScreen', {});
  await screen.findByText('Add new classification');
  await user.press(screen.getAllByTestId('header-button').at(-1)!);
  const handle = await screen.findByRole('adjustable', { name: 'Home' });
  const positions = [handle.props['aria-valuetext'] as string];
  await fireEvent(handle, 'accessibilityAction', { nativeEvent: { actionName: 'decrement' } });
  positions.push(screen.getByRole('adjustable', { name: 'Home' }).props['aria-valuetext'] as string);
  expect(positions).toEqual(['1 / 4', '2 / 4']);
});

test('loads every `.native` file', async () => {
  const nativeFiles = readdirSync('src/platform', { recursive: true, encoding: 'utf8' }).filter(file =>
    /\.native\.tsx?$/.test(file),
  );
  for (const file of nativeFiles) await import(`../src/platform/${file}`);
  expect(collectProblems()).toEqual([]);
});

// Only iPhones have this gesture. It hides the keyboard as soon as it begins.
const testOnIphones = Platform.OS === 'ios' ? test : test.skip;
testOnIphones.each([
  ['swipes back to the last screen', 300, '12'],
  ['starts to swipe back, but lets go', 20, '11'],
])('sends a typed number once when the user %s', async (_, swipeDistance, number) => {
  const { keyboard } = await import('../src/platform/input/keyboard');
  const route = 'SheBeiCaoZuoIndexLengKuScreen';
  navigation.navigate<string>(route, createRouteParams(route, records));
  const field = await screen.findByTestId('d_stop');
  await waitFor(() => expect(field.props.value).toMatch(/\d/));
  await pause(1000);
  await fireEvent(field, 'focus');
  await fireEvent.changeText(field, number);

  const card = screen.container.queryAll(({ props }) => 'onGestureHandlerStateChange' in props).at(-1)!;
  const sendSwipe = (state: number, translationX: number) =>
    fireEvent(card, 'gestureHandlerStateChange', {
      nativeEvent: { handlerTag: card.props.handlerTag as number, state, translationX, velocityX: 0 },
    });
  await sendSwipe(State.ACTIVE, 10);
  await fireEvent(field, 'blur');
  await pause(100);
  await sendSwipe(State.END, swipeDistance);
  if (swipeDistance < 100) await fireEvent(field, 'focus');
  await pause(1000);
  keyboard.dismiss();
  await pause(300);
  const log = (await (await fetch(`${process.env.EXPO_PUBLIC_SANDBOX}/sandbox/log`)).json()) as { text?: string }[];
  const sentValues = log.flatMap(({ text = '' }) => /"d_stop","param":([^,]+)/.exec(text)?.[1] ?? []);
  expect(sentValues.filter(value => value === number)).toEqual([number]);
});

test.each(Object.keys(screens) as RouteName[])(
  'loads %s, and opens it if it belongs above the tab bar',
  async route => {
    const { isOpenableRoute } = await import('../src/navigation/routes');
    // Load the screen's code first, so that the pause below is only for the screen itself.
    await screens[route]!();
    if (isOpenableRoute(route) && route !== navigation.getCurrentRoute()?.name) {
      navigation.navigate<string>(route, createRouteParams(route, records));
      if (navigation.getCurrentRoute()?.name !== route) problems.push('the route did not open');
      await pause(300);
    }
    expect(collectProblems()).toEqual([]);
  },
);

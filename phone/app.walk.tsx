/** The app as a phone runs it, against a sandbox: start, sign-in, list, a command, and every route. */
import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync } from 'node:fs';
import { format } from 'node:util';

import { afterAll, afterEach, beforeAll, expect, jest, test } from '@jest/globals';
import {
  type ParamListBase,
  StackActions,
  useNavigationContainerRef as getSharedNavigation,
} from '@react-navigation/native';
import { configure, fireEvent, render, screen, userEvent, waitFor, within } from '@testing-library/react-native';
import { autorun } from 'mobx';
import { Platform, StyleSheet } from 'react-native';
import { State } from 'react-native-gesture-handler';

import type { SandboxDevice } from '../sandbox/types.mts';
import type { DeviceRecord } from '../src/devices/record';
import type { RouteName } from '../src/navigation/routes';
import { screens } from '../src/screens';
import { paramsFor } from './routeParams';

// The walk holds the same navigation as the app.
jest.mock('@react-navigation/native', () => {
  const actual = jest.requireActual<typeof import('@react-navigation/native')>('@react-navigation/native');
  const navigation = actual.createNavigationContainerRef();
  return { ...actual, useNavigationContainerRef: () => navigation };
});
const navigation = getSharedNavigation<ParamListBase>();

// Generous: a first run compiles each screen while the walk waits for it.
configure({ asyncUtilTimeout: 90_000 });
const user = userEvent.setup();
const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));

/** What only a development build says, about things that are meant so. */
const harmlessWarnings = /\[Reanimated\] (Dependencies should only|animatedRef is not initialized)/;
/** What the app and React complain of; a good walk leaves it empty. */
const problems: string[] = [];

const nativeStyles = {
  ...jest.requireActual<{ default: object }>('react-native/Libraries/Components/View/ReactNativeStyleAttributes')
    .default,
  // The navigation library sets it on every platform.
  visibility: true,
};
const webStyleValue = /^(fixed|sticky|grid|calc\(.*|[\d.]+(px|r?em|v[hw]))$/;
/** What is drawn now that only a browser knows. A phone drops most of it without a word. */
const findWebOnlyFeatures = () =>
  screen.container
    .queryAll(() => true)
    .flatMap(({ type, props }) => [
      ...(/^[a-z]/.test(type) ? [`<${type}>`] : []),
      ...Object.entries(StyleSheet.flatten(props.style) ?? {})
        .filter(([key, value]) => !(key in nativeStyles) || webStyleValue.test(String(value)))
        .map(([key, value]) => `${key}: ${String(value)}`),
    ]);
const takeProblems = () => [...problems.splice(0), ...new Set(findWebOnlyFeatures())];

const setIntervalSpy = jest.spyOn(globalThis, 'setInterval');
let sandbox: ChildProcess;
let records: DeviceRecord[];

beforeAll(async () => {
  sandbox = fork('phone/sandbox.mts', { execArgv: ['--import', 'tsx'] });
  const [url] = (await once(sandbox, 'message')) as [string];
  const devices = (await (await fetch(`${url}/sandbox/devices`)).json()) as SandboxDevice[];
  records = devices.flatMap(({ record }) => (record.businessId ? record : []));
  // The settings read these when they are loaded: so the app is imported only afterwards.
  process.env.EXPO_PUBLIC_BACK_END = url;
  process.env.EXPO_PUBLIC_BROKER = `${url.replace('http', 'ws')}/mqtt`;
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
  // An app has no end of its own.
  for (const { value } of setIntervalSpy.mock.results) clearInterval(value as number);
  sandbox.disconnect();
  await once(sandbox, 'exit');
  await pause(500);
});

test('lists the devices, and switches a relay', async () => {
  const tile = within(await screen.findByTestId('tile-A4:C1:38:00:00:01'));
  await tile.findByRole('switch', { checked: true });
  await screens.SheBeiCaoZuo();
  const { activeShields } = await import('../src/widgets/overlay/shield');
  const shieldStates: boolean[] = [];
  const stopObserving = autorun(() => shieldStates.push(activeShields.has('slide')));
  await user.press(tile.getAllByRole('button')[0]!);
  // Long before its time-out: the slide has told its end.
  await waitFor(() => expect(shieldStates).toEqual([false, true, false]), { timeout: 1000 });
  stopObserving();
  const waitForRelay = (checked: boolean) =>
    waitFor(() => expect(screen.getByTestId('relay').props.accessibilityState).toMatchObject({ checked }));
  await waitForRelay(true);
  await user.press(screen.getByTestId('relay'));
  await waitForRelay(false);
  expect(takeProblems()).toEqual([]);
});

test.each(['Notice', 'Guide', 'WoDe', 'WoDeSheBei'])('draws the tab %s', async tab => {
  await user.press(await screen.findByTestId(`tab-${tab}`));
  await pause(1000);
  expect(takeProblems()).toEqual([]);
});

test('loads the phone form of every facility', async () => {
  const nativeFiles = readdirSync('src/platform', { recursive: true, encoding: 'utf8' }).filter(file =>
    /\.native\.tsx?$/.test(file),
  );
  for (const file of nativeFiles) await import(`../src/platform/${file}`);
  expect(takeProblems()).toEqual([]);
});

test.each([
  ['drawn back', 300, '12'],
  ['let go', 20, '11'],
])('a number typed on a page that is %s goes out once', async (_, swipeDistance, number) => {
  // Only an iPhone's stack follows the finger, and takes the keyboard away as soon as that begins.
  if (Platform.OS !== 'ios') return;
  const { keyboard } = await import('../src/platform/input/keyboard');
  const route = 'SheBeiCaoZuoIndexLengKuScreen';
  navigation.navigate<string>(route, paramsFor(route, records));
  const field = await screen.findByTestId('d_stop');
  await waitFor(() => expect(field.props.value).toMatch(/\d/));
  await pause(1000);
  await fireEvent(field, 'focus');
  await fireEvent.changeText(field, number);

  const [card] = screen.container.queryAll(({ props }) => 'onGestureHandlerStateChange' in props).slice(-1);
  const sendSwipe = (state: number, translationX: number) =>
    fireEvent(card!, 'gestureHandlerStateChange', {
      nativeEvent: { handlerTag: card!.props.handlerTag as number, state, translationX, velocityX: 0 },
    });
  await sendSwipe(State.ACTIVE, 10);
  await fireEvent(field, 'blur');
  await pause(100);
  await sendSwipe(State.END, swipeDistance);
  if (swipeDistance < 100) await fireEvent(field, 'focus');
  await pause(1000);
  keyboard.dismiss();
  await pause(300);
  const log = (await (await fetch(`${process.env.EXPO_PUBLIC_BACK_END}/sandbox/log`)).json()) as { text?: string }[];
  const sentValues = log.flatMap(({ text = '' }) => /"d_stop","param":([^,]+)/.exec(text)?.[1] ?? []);
  expect(sentValues.filter(value => value === number)).toEqual([number]);
});

test.each(Object.keys(screens) as RouteName[])('opens %s', async route => {
  const { isOpenable } = await import('../src/navigation/routes');
  // Loaded beforehand, so that the pause is all the screen's own.
  await screens[route]!();
  if (isOpenable(route) && route !== navigation.getCurrentRoute()?.name) {
    navigation.navigate<string>(route, paramsFor(route, records));
    if (navigation.getCurrentRoute()?.name !== route) problems.push('the route did not open');
    await pause(300);
  }
  expect(takeProblems()).toEqual([]);
});

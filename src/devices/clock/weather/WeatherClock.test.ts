import { expect, test } from 'vitest';

import { emit } from '../../../shell/events';
import { setLanguage } from '../../../shell/i18n';
import {
  queryTexts,
  commandText,
  isOverlayShown,
  mocks,
  createDevice,
  mac,
  afterOpening,
  openClockScreen,
  sendReport,
  takeClockCalls,
  setUpClockTests,
  testOpeningCalls,
  testSentTexts,
  withReports,
} from '../../../testing/clock';
import { mockBackEnd, takeToast, discardBrokerCalls } from '../../../testing/mocks';
import { advanceTime, flushPromises } from '../../../testing/time';
import { models, WeatherClock } from './WeatherClock';

setUpClockTests();

const openClock = () => openClockScreen(WeatherClock, { shebeiValue: createDevice() }, models.clock);

testOpeningCalls([
  [
    'the main screen',
    openClock,
    ['+returnisonline 0', '+returnversion 1', '+returnupdate 1', '+PROWT 1', ...queryTexts('front', 'light')],
  ],
]);

testSentTexts([
  [
    'turning on the light',
    afterOpening(withReports(openClock, { light: [0, 1, 0, 0, 0, 50] }), screen => screen.toggleLight()),
    commandText('lightsw', 1),
  ],
  ['tapping the light switch before the light was reported', afterOpening(openClock, screen => screen.toggleLight())],
  ['changing the brightness', afterOpening(openClock, screen => screen.changeLight(50)), commandText('lightlv', 50)],
  ['selecting a time zone', afterOpening(openClock, screen => screen.setTimezone(27)), commandText('utc', 27)],
  ['selecting the first time zone', afterOpening(openClock, screen => screen.setTimezone(0))],
]);

const weather = '/api/weather/getWeatherInfo3';
const createForecast = (temp: string) => ({ result: { '7dayList': [{}], now: { temp } } });

test.each<[unknown, object]>([
  [['深圳', 27, 23, 55.5, 0, 'Shenzhen'], { cityName: 'Shenzhen', utc: 'UTC+8', nowTemp: 23, tempUnit: '℃' }],
  [['', 0, 'x', null, 2, ''], { cityName: 'Beijing', nowTemp: undefined, nowHumidity: undefined, tempUnit: '℉' }],
  [['深圳', 27], { utc: 'UTC+8', nowTemp: undefined, tempUnit: '℃' }],
  [['深圳', 37, 23, 55, 0, 'Shenzhen'], { utc: '--', nowTemp: undefined }],
  ['nothing', { utc: '--' }],
])('parses the report %j', (param, expected) => {
  const screen = openClock();
  sendReport('front', param);
  expect(screen.state).toMatchObject({ ...expected, init: true });
});

test('closes after a timeout if the clock sends nothing readable', async () => {
  const screen = openClock();
  mocks.broker.deliver(`PROWT${mac}`, '{method:');
  await advanceTime(10_000);
  expect([takeToast(), screen.mockedNavigation.closeCount]).toEqual(['Connection timeout', 0]);
  await advanceTime(500);
  expect(screen.mockedNavigation.closeCount).toBe(1);
});

test('closes if the clock comes online later, but sends nothing either. It has the full time again', async () => {
  const screen = openClock();
  const reportOnline = (isOnLine: boolean) =>
    mocks.broker.deliver(`returnisonline${mac}`, JSON.stringify({ isOnLine }), true);
  reportOnline(false);
  await advanceTime(30_000);
  reportOnline(true);
  await advanceTime(9000);
  expect([takeToast(), screen.mockedNavigation.closeCount]).toEqual([undefined, 0]);
  await advanceTime(1500);
  expect([takeToast(), screen.mockedNavigation.closeCount]).toEqual(['Connection timeout', 1]);
});

test('a clock that reports is online, whatever the broker has stored', async () => {
  const screen = openClock();
  const deliverStoredMessage = () => mocks.broker.deliver(`returnisonline${mac}`, '{"isOnLine":false}', true);
  deliverStoredMessage();
  expect(screen.link.state.zaiXian).toBe(false);
  sendReport('light', [1, 0, 0, 0, 0, 50]);
  expect(screen.link.state.zaiXian).toBe(true);
  // After each new subscription, the broker delivers its message again.
  deliverStoredMessage();
  await advanceTime(900);
  sendReport('light', [1, 0, 0, 0, 0, 50]);
  await advanceTime(10_000);
  expect(screen.link.state.zaiXian).toBe(true);
  deliverStoredMessage();
  await advanceTime(1000);
  expect(screen.link.state.zaiXian).toBe(false);
});

test('while the clock is offline, only offers the chat. Queries everything when it is back', async () => {
  const screen = openClock();
  const reportOnline = (isOnLine: boolean) =>
    mocks.broker.deliver(`returnisonline${mac}`, JSON.stringify({ isOnLine }));
  reportOnline(false);
  await advanceTime(11_000);
  expect([screen.link.state.zaiXian, screen.mockedNavigation.closeCount, takeToast()]).toEqual([false, 0, undefined]);
  expect(screen.subpages.map(({ label }) => label)).toEqual(['WEATHER互动']);
  expect(screen.state.cityName).toBe('--');
  screen.cityModalShow();
  screen.openTimezones();
  expect([takeToast(), screen.state.isChoosingZone, screen.mockedNavigation.openedRoutes]).toEqual([
    'Device not available online',
    false,
    [],
  ]);
  discardBrokerCalls();
  reportOnline(true);
  expect([screen.link.state.zaiXian, screen.subpages.length]).toEqual([true, 5]);
  expect(takeClockCalls()).toEqual(expect.arrayContaining(queryTexts('front', 'light')));
});

test('shows only the forecast for the latest city, and none if the service has none', async () => {
  setLanguage('zh');
  const answers: ((answer?: object) => void)[] = [];
  const backEnd = mockBackEnd({ [weather]: () => new Promise(resolve => answers.push(resolve)) });
  const screen = openClock();
  for (const city of ['北京', '北京', '深圳']) sendReport('front', [city, 27, 20, 50, 0, 'x']);
  expect(backEnd.requests.map(({ query }) => query)).toEqual([
    { cityName: '北京', lang: 'zh' },
    { cityName: '深圳', lang: 'zh' },
  ]);
  for (const [n, temp] of [[1, '30'] as const, [0, '5'] as const]) {
    answers[n]!(createForecast(temp));
    await flushPromises();
  }
  expect(screen.state.forecast.now?.temp).toBe(30);
  sendReport('front', ['上海', 27, 20, 50, 0, 'x']);
  answers[2]!(undefined);
  await flushPromises();
  expect([screen.state.forecast, isOverlayShown(screen)]).toEqual([{ days: [], now: undefined }, false]);
  await advanceTime(1000);
  answers[3]!(createForecast('5'));
  await flushPromises();
  expect(screen.state.forecast.now?.temp).toBe(5);
  sendReport('front', ['天津', 27, 20, 50, 0, 'x']);
  answers[4]!({ result: null });
  await flushPromises();
  expect(screen.state.forecast.now).toBeUndefined();
});

test('reports about the same city update the forecast only after a reconnect or half an hour, without an overlay', async () => {
  const backEnd = mockBackEnd({ [weather]: () => createForecast(String(backEnd.requests.length)) });
  const screen = openClock();
  const reportCity = async () => {
    sendReport('front', ['深圳', 27, 20, 50, 0, 'Shenzhen']);
    const wasOverlayShown = isOverlayShown(screen);
    await flushPromises();
    return [screen.state.forecast.now?.temp, wasOverlayShown];
  };
  expect([await reportCity(), await reportCity()]).toEqual([
    [1, true],
    [1, false],
  ]);
  emit('mqttChongLian');
  await flushPromises();
  expect(await reportCity()).toEqual([2, false]);
  discardBrokerCalls();
  await advanceTime(1_800_000);
  // Clocks may send no reports by themselves.
  expect(takeClockCalls()).toEqual(queryTexts('front'));
  expect(await reportCity()).toEqual([3, false]);
  await advanceTime(1_800_000);
  backEnd.answers[weather] = { success: false, result: null };
  expect([await reportCity(), backEnd.requests.length]).toEqual([[3, false], 4]);
});

test('queries the light if it does not confirm its new brightness, even if another report has hidden the overlay', async () => {
  const screen = withReports(openClock, { light: [0, 1, 0, 0, 0, 50] })();
  discardBrokerCalls();
  screen.changeLight(30);
  sendReport('front', 'nothing');
  await advanceTime(10_000);
  expect(takeClockCalls()).toEqual(expect.arrayContaining([commandText('lightlv', 30), ...queryTexts('light')]));
});

test('shows the overlay only once if the weather service does not respond', async () => {
  mockBackEnd({ [weather]: () => new Promise(() => {}) });
  const screen = openClock();
  const front = ['深圳', 27, 20, 50, 0, 'Shenzhen'];
  sendReport('front', front);
  expect(isOverlayShown(screen)).toBe(true);
  await advanceTime(10_000);
  sendReport('front', front);
  expect(isOverlayShown(screen)).toBe(false);
});

test('after a reconnect, sends a waiting command once and before the queries, unless it was lost', async () => {
  const screen = openClock();
  discardBrokerCalls();
  Object.assign(mocks.broker, { isConnected: false, isReachable: false });
  screen.changeLight(10);
  await flushPromises();
  mocks.broker.isReachable = true;
  screen.changeLight(20);
  expect(isOverlayShown(screen)).toBe(false);
  await flushPromises();
  const sent = takeClockCalls().filter(step => step.startsWith('APPWT'));
  expect(sent).toEqual([commandText('lightlv', 20), ...queryTexts('front', 'light')]);
});

import { expect, test } from 'vitest';

import { setLanguage } from '../../../shell/i18n';
import {
  requestTexts,
  command,
  isOverlayShown,
  mocks,
  device,
  mac,
  afterOpening,
  openClockScreen,
  advanceTime,
  sendReport,
  takeClockCalls,
  setUpClockTests,
  testOpenings,
  testSentTexts,
  withReports,
} from '../../../testing/clock';
import { mockBackEnd, takeToast } from '../../../testing/mocks';
import { models, WeatherClock } from './WeatherClock';

setUpClockTests();

const openClock = () => openClockScreen(WeatherClock, { shebeiValue: device() }, models.clock);

testOpenings([
  [
    'main',
    openClock,
    ['+returnisonline 0', '+returnversion 1', '+returnupdate 1', '+PROWT 1', ...requestTexts('front', 'light')],
  ],
]);

testSentTexts([
  [
    'lamp on',
    afterOpening(withReports(openClock, { light: [0, 1, 0, 0, 0, 50] }), screen => screen.toggleLight()),
    command('lightsw', 1),
  ],
  ['a lamp that has not told how it stands', afterOpening(openClock, screen => screen.toggleLight())],
  ['brightness', afterOpening(openClock, screen => screen.changeLight(50)), command('lightlv', 50)],
  ['a zone', afterOpening(openClock, screen => screen.setTimezone(27)), command('utc', 27)],
  ['the first zone', afterOpening(openClock, screen => screen.setTimezone(0))],
]);

const weather = '/api/weather/getWeatherInfo3';
const createForecast = (temp: string) => ({ result: { '7dayList': [{}], now: { temp } } });

test.each<[unknown, object]>([
  [['深圳', 27, 23, 55.5, 0, 'Shenzhen'], { cityName: 'Shenzhen', utc: 'UTC+8', nowTemp: 23, tempUnit: '℃' }],
  [['', 0, 'x', null, 2, ''], { cityName: 'Beijing', nowTemp: undefined, nowHumidity: undefined, tempUnit: '℉' }],
  [['深圳', 27], { utc: 'UTC+8', nowTemp: undefined, tempUnit: '℃' }],
  [['深圳', 37, 23, 55, 0, 'Shenzhen'], { utc: '--', nowTemp: undefined }],
  ['nothing', { utc: '--' }],
])('reads the front %j', (param, expected) => {
  const screen = openClock();
  sendReport('front', param);
  expect(screen.state).toMatchObject({ ...expected, init: true });
});

test('leaves a clock that says nothing readable', async () => {
  const screen = openClock();
  mocks.broker.deliver(`PROWT${mac}`, '{method:');
  await advanceTime(10_000);
  expect([takeToast(), screen.mockedNavigation.closeCount]).toEqual(['Connection timeout', 0]);
  await advanceTime(500);
  expect(screen.mockedNavigation.closeCount).toBe(1);
});

test('shows the weather of the latest city only, and none where the service has none', async () => {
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
    await advanceTime();
  }
  expect(screen.state.forecast.now?.temp).toBe(30);
  sendReport('front', ['上海', 27, 20, 50, 0, 'x']);
  answers[2]!(undefined);
  await advanceTime();
  expect([screen.state.forecast, isOverlayShown(screen)]).toEqual([{ days: [], now: undefined }, false]);
  await advanceTime(1000);
  answers[3]!(createForecast('5'));
  await advanceTime();
  expect(screen.state.forecast.now?.temp).toBe(5);
  sendReport('front', ['天津', 27, 20, 50, 0, 'x']);
  answers[4]!({ result: null });
  await advanceTime();
  expect(screen.state.forecast.now).toBeUndefined();
});

test('a lamp that missed its brightness is asked, though another word of the clock has lowered the cover', async () => {
  const screen = withReports(openClock, { light: [0, 1, 0, 0, 0, 50] })();
  takeClockCalls();
  screen.changeLight(30);
  sendReport('front', 'nothing');
  await advanceTime(10_000);
  expect(takeClockCalls()).toEqual(expect.arrayContaining([command('lightlv', 30), ...requestTexts('light')]));
});

test('a weather service that hangs covers the page once', async () => {
  mockBackEnd({ [weather]: () => new Promise(() => {}) });
  const screen = openClock();
  const front = ['深圳', 27, 20, 50, 0, 'Shenzhen'];
  sendReport('front', front);
  expect(isOverlayShown(screen)).toBe(true);
  await advanceTime(10_000);
  sendReport('front', front);
  expect(isOverlayShown(screen)).toBe(false);
});

test('a command during an outage goes out once, before the set-up, or never', async () => {
  const screen = openClock();
  takeClockCalls();
  Object.assign(mocks.broker, { isUp: false, isReachable: false });
  screen.changeLight(10);
  await advanceTime();
  mocks.broker.isReachable = true;
  screen.changeLight(20);
  expect(isOverlayShown(screen)).toBe(false);
  await advanceTime();
  const sent = takeClockCalls().filter(step => step.startsWith('APPWT'));
  expect(sent).toEqual([command('lightlv', 20), ...requestTexts('front', 'light')]);
});

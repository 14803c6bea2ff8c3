import { expect, test } from 'vitest';

import { speak } from '../../../shell/i18n';
import {
  asked,
  command,
  covered,
  desk,
  device,
  mac,
  on,
  open,
  pass,
  says,
  steps,
  testClock,
  testOpenings,
  testTexts,
  withReports,
} from '../../../testing/clock';
import { testBackEnd, toasted } from '../../../testing/desk';
import { models, WeatherClock } from './WeatherClock';

testClock();

const main = () => open(WeatherClock, { shebeiValue: device() }, models.clock);

testOpenings([
  ['main', main, ['+returnisonline 0', '+returnversion 1', '+returnupdate 1', '+PROWT 1', ...asked('front', 'light')]],
]);

testTexts([
  ['lamp on', on(withReports(main, { light: [0, 1, 0, 0, 0, 50] }), it => it.switchLight()), command('lightsw', 1)],
  ['a lamp that has not told how it stands', on(main, screen => screen.switchLight())],
  ['brightness', on(main, screen => screen.changeLight(50)), command('lightlv', 50)],
  ['a zone', on(main, screen => screen.chooseZone(27)), command('utc', 27)],
  ['the first zone', on(main, screen => screen.chooseZone(0))],
]);

const weather = '/api/weather/getWeatherInfo3';
const forecast = (temp: string) => ({ result: { '7dayList': [{}], now: { temp } } });

test.each<[unknown, object]>([
  [['深圳', 27, 23, 55.5, 0, 'Shenzhen'], { cityName: 'Shenzhen', utc: 'UTC+8', nowTemp: 23, tempUnit: '℃' }],
  [['', 0, 'x', null, 2, ''], { cityName: 'Beijing', nowTemp: undefined, nowHumidity: undefined, tempUnit: '℉' }],
  [['深圳', 27], { utc: 'UTC+8', nowTemp: undefined, tempUnit: '℃' }],
  [['深圳', 37, 23, 55, 0, 'Shenzhen'], { utc: '--', nowTemp: undefined }],
  ['nothing', { utc: '--' }],
])('reads the front %j', (param, expected) => {
  const screen = main();
  says('front', param);
  expect(screen.state).toMatchObject({ ...expected, init: true });
});

test('leaves a clock that says nothing readable', async () => {
  const screen = main();
  desk.broker.say(`PROWT${mac}`, '{method:');
  await pass(10_000);
  expect([toasted(), screen.seen.closed]).toEqual(['Connection timeout', 0]);
  await pass(500);
  expect(screen.seen.closed).toBe(1);
});

test('shows the weather of the latest city only, and none where the service has none', async () => {
  speak('zh');
  const answers: ((answer?: object) => void)[] = [];
  const backEnd = testBackEnd({ [weather]: () => new Promise(resolve => answers.push(resolve)) });
  const screen = main();
  for (const city of ['北京', '北京', '深圳']) says('front', [city, 27, 20, 50, 0, 'x']);
  expect(backEnd.asked.map(({ query }) => query)).toEqual([
    { cityName: '北京', lang: 'zh' },
    { cityName: '深圳', lang: 'zh' },
  ]);
  for (const [n, temp] of [[1, '30'] as const, [0, '5'] as const]) {
    answers[n]!(forecast(temp));
    await pass();
  }
  expect(screen.state.forecast.now?.temp).toBe(30);
  says('front', ['上海', 27, 20, 50, 0, 'x']);
  answers[2]!(undefined);
  await pass();
  expect([screen.state.forecast, covered(screen)]).toEqual([{ days: [], now: undefined }, false]);
  await pass(1000);
  answers[3]!(forecast('5'));
  await pass();
  expect(screen.state.forecast.now?.temp).toBe(5);
  says('front', ['天津', 27, 20, 50, 0, 'x']);
  answers[4]!({ result: null });
  await pass();
  expect(screen.state.forecast.now).toBeUndefined();
});

test('a lamp that missed its brightness is asked, though another word of the clock has lowered the cover', async () => {
  const screen = withReports(main, { light: [0, 1, 0, 0, 0, 50] })();
  steps();
  screen.changeLight(30);
  says('front', 'nothing');
  await pass(10_000);
  expect(steps()).toEqual(expect.arrayContaining([command('lightlv', 30), ...asked('light')]));
});

test('a weather service that hangs covers the page once', async () => {
  testBackEnd({ [weather]: () => new Promise(() => {}) });
  const screen = main();
  const front = ['深圳', 27, 20, 50, 0, 'Shenzhen'];
  says('front', front);
  expect(covered(screen)).toBe(true);
  await pass(10_000);
  says('front', front);
  expect(covered(screen)).toBe(false);
});

test('a command during an outage goes out once, before the set-up, or never', async () => {
  const screen = main();
  steps();
  Object.assign(desk.broker, { up: false, reachable: false });
  screen.changeLight(10);
  await pass();
  desk.broker.reachable = true;
  screen.changeLight(20);
  expect(covered(screen)).toBe(false);
  await pass();
  const sent = steps().filter(step => step.startsWith('APPWT'));
  expect(sent).toEqual([command('lightlv', 20), ...asked('front', 'light')]);
});

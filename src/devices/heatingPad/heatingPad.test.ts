import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { speak } from '../../shell/i18n';
import { brokerSteps, testBroker, testPlace, toasted } from '../../testing/desk';
import { testLan } from '../../testing/radios';
import type { DeviceParams } from '../record';
import { HeatingPad, type PadButton } from './HeatingPad';
import { getColorByTemp, getTimeRemain, renderError, statusOf } from './status';
import { Zones } from './Zones';

const mac = 'A4:C1:38:00:00:25';
const time = 1_700_000_000;
const healthy = [31, 1, 40, 0, 2, 6, 0, 0, 0, 0, 30, 31, 32, 33, 34, 35, 36, 37, 38, 39, 0];
const statusText = (changes = {}) => JSON.stringify({ MAC: mac, ERR: 5, param: Object.assign([...healthy], changes) });
const command = (method: string, value: number) => `APPWT 1 {"method":"${method}","param":${value},"time":${time}}`;
const shebeiValue = {
  businessId: 'b1',
  macAddress: mac,
  nickName: 'Pad',
  controllerURL: '',
  productBusinessId: 'p1',
  productClassifyBusinessId: 'class',
  guJianBanBen: 'V1.9',
  guJianDownLoadUrl: 'http://files/pad.bin',
};

let broker: ReturnType<typeof testBroker>;
let network: ReturnType<typeof testLan>;
let place: ReturnType<typeof testPlace<DeviceParams>>;
let pad: HeatingPad;
let opening: string[];
const say = (verb: string, text: string) => broker.say(verb + mac, text);
beforeEach(async () => {
  vi.useFakeTimers({ now: time * 1000 });
  speak('en');
  [broker, network, place] = [testBroker(), testLan(), testPlace<DeviceParams>({ shebeiValue })];
  pad = new HeatingPad(place);
  pad.begin();
  await vi.advanceTimersByTimeAsync(0);
  opening = brokerSteps(mac);
});
afterEach(() => pad.end());

test('it asks in its order, and sends no setting before the first status', () => {
  expect(opening).toEqual([
    ...['returnisonline', 'PROWT', 'returnport', 'ClientProducerToServer'].map(verb => `+${verb} 0`),
    `APPWT 1 {"method":"find","param":"", "time":${time}}`,
    `findport 1 {method: "find", mac: "${mac}", commandContent: ""}`,
    expect.stringMatching(/^appport 1 /),
  ]);
  pad.press('switch');
  pad.release(50);
  expect([brokerSteps(mac), pad.state.temp]).toEqual([[], NaN]);
});

test.each<[PadButton, object, number]>([
  ['switch', {}, 0],
  ['sleep', {}, 1],
  ['lock', {}, 0],
  ['t_on', { 7: 1 }, 0],
  ['t_on', { 7: 2 }, 8],
  ['t_off', { 7: 2 }, 0],
  ['t_off', {}, 8],
])('%s with %j sends %i', (button, changes, value) => {
  say('PROWT', statusText(changes));
  pad.state.countdown = 8;
  pad.press(button);
  expect(brokerSteps(mac)).toEqual([command(button, value)]);
});

test('a held slider stands against reports; only the broker lowers the cover, with whatever it says', () => {
  say('PROWT', statusText());
  pad.slide(55);
  network.say(statusText({ 0: 33, 2: 41 }));
  expect([pad.state.temp, pad.state.status?.reading]).toEqual([55, '33']);
  pad.release(56);
  network.say(statusText({ 2: 57 }));
  expect([brokerSteps(mac), pad.state.temp, pad.busy.state.kaiGuanZheZhao]).toEqual([
    [command('s_temp', 56)],
    57,
    true,
  ]);
  say('PROWT', '{');
  say('PROWT', '{"param":3}');
  expect([pad.state.temp, pad.busy.state.kaiGuanZheZhao]).toEqual([57, false]);
});

test.each([true, false])('during an outage the cover rises only with the command: %s', async reachable => {
  say('PROWT', statusText());
  Object.assign(broker, { up: false, reachable });
  pad.press('sleep');
  await vi.advanceTimersByTimeAsync(0);
  const sent = brokerSteps(mac).filter(step => step.includes('sleep'));
  expect([sent.length, pad.busy.state.kaiGuanZheZhao]).toEqual([Number(reachable), reachable]);
});

test('an upgrade is offered by the order of texts, also without a version; only a message with a value is its result', () => {
  const offered = [undefined, '{"isOnLine":true}', '{"isOnLine":true,"version":"V1.9"}'].map(text => {
    if (text) say('returnisonline', text);
    return pad.hasUpgrade;
  });
  expect(offered).toEqual([false, true, false]);
  say('returnisonline', '{"isOnLine":true,"version":"V1.10"}');
  pad.guJianShengJi();
  expect([pad.hasUpgrade, ...brokerSteps(mac)]).toEqual([
    true,
    `ServerProducerToClient 1 {"method":"upload","MAC":"${mac}","codeurl":"http://files/pad.bin"}`,
  ]);
  const told = ['{"method":"upload"}', '{"param":5}', '{"param":2}'].map(text => {
    say('ClientProducerToServer', text);
    return toasted();
  });
  expect(told).toEqual([undefined, 'upgrade fails, error code: 5', ' Upgrade completed']);
});

test('the zones begin with what the pad held, and the pad goes on following behind them', () => {
  say('PROWT', statusText());
  pad.openZones();
  const zones = new Zones(testPlace(place.opened[0]![1]));
  zones.begin();
  expect([zones.state.zones.join(' '), ...brokerSteps(mac)]).toEqual([
    '30 31 32 33 34 35 36 37 38 39',
    `APPWT 1 {"method":"find","time":${time}}`,
  ]);
  say('PROWT', statusText({ 12: 50 }));
  zones.end();
  say('PROWT', '{"param":[44]}');
  expect([zones.state.zones[2], pad.state.status?.reading, pad.isOn('switch')]).toEqual(['50', '44', false]);
});

test('how a status reads', () => {
  expect([3, 13, 29, 0, 10, 31, NaN].map(renderError)).toEqual([
    '3th sensor not connected',
    '3th sensor short circuit',
    '9th sensor high temperature alarm',
    ...Array<string>(4).fill(''),
  ]);
  const discs = [20, 300, -100, undefined].map(reading => getColorByTemp(true, statusOf([reading])));
  expect(discs).toEqual(['#0064c8', '#006400', '#0064ff', '#DC944C']);
  expect([getTimeRemain({ hours: 5, minutes: 7 }), getTimeRemain({ hours: 12, minutes: NaN })]).toEqual([
    '05:07',
    '12:--',
  ]);
});

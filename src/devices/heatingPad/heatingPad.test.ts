import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { setLanguage } from '../../shell/i18n';
import { takeBrokerCalls, mockBroker, mockNavigation, takeToast, discardBrokerCalls } from '../../testing/mocks';
import { mockLan } from '../../testing/radios';
import { advanceTime, flushPromises } from '../../testing/time';
import type { DeviceParams } from '../record';
import { HeatingPad, type PadButton } from './HeatingPad';
import { getColorByTemp, getTimeRemain, renderError, parseStatus } from './status';
import { ZoneTemperatures } from './ZoneTemperatures';

const mac = 'A4:C1:38:00:00:25';
const time = 1_700_000_000;
const normalStatus = [31, 1, 40, 0, 2, 6, 0, 0, 0, 0, 30, 31, 32, 33, 34, 35, 36, 37, 38, 39, 0];
const statusText = (changes = {}) =>
  JSON.stringify({ MAC: mac, ERR: 5, param: Object.assign([...normalStatus], changes) });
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

let broker: ReturnType<typeof mockBroker>;
let network: ReturnType<typeof mockLan>;
let navigation: ReturnType<typeof mockNavigation<DeviceParams>>;
let pad: HeatingPad;
let openingCommands: string[];
const deliver = (topicPrefix: string, text: string) => broker.deliver(topicPrefix + mac, text);
beforeEach(async () => {
  vi.useFakeTimers({ now: time * 1000 });
  setLanguage('en');
  [broker, network, navigation] = [mockBroker(), mockLan(), mockNavigation<DeviceParams>({ shebeiValue })];
  pad = new HeatingPad(navigation);
  pad.mount();
  await flushPromises();
  openingCommands = takeBrokerCalls(mac);
});
afterEach(() => pad.unmount());

test('queries the pad when the screen opens, and sends no settings before the first status', () => {
  expect(openingCommands).toEqual([
    ...['returnisonline', 'PROWT', 'returnport', 'ClientProducerToServer'].map(verb => `+${verb} 0`),
    `APPWT 1 {"method":"find","param":"", "time":${time}}`,
    `findport 1 {method: "find", mac: "${mac}", commandContent: ""}`,
    expect.stringMatching(/^appport 1 /),
  ]);
  pad.toggleButton('switch');
  pad.setTemperature(50);
  expect([takeBrokerCalls(mac), pad.state.temp]).toEqual([[], NaN]);
});

test.each<[PadButton, object, number]>([
  ['switch', {}, 0],
  ['sleep', {}, 1],
  ['lock', {}, 0],
  ['t_on', { 7: 1 }, 0],
  ['t_on', { 7: 2 }, 8],
  ['t_off', { 7: 2 }, 0],
  ['t_off', {}, 8],
])('a tap on %s sends the right value: status %j, value %i', (button, changes, value) => {
  deliver('PROWT', statusText(changes));
  pad.state.countdown = 8;
  pad.toggleButton(button);
  expect(takeBrokerCalls(mac)).toEqual([command(button, value)]);
});

test("reports don't move a slider while the user drags it, and only messages from the broker hide the overlay", () => {
  deliver('PROWT', statusText());
  pad.dragTemperature(55);
  network.deliver(statusText({ 0: 33, 2: 41 }));
  expect([pad.state.temp, pad.state.status?.temperature]).toEqual([55, '33']);
  pad.setTemperature(56);
  network.deliver(statusText({ 2: 56 }));
  expect([takeBrokerCalls(mac), pad.busy.state.kaiGuanZheZhao]).toEqual([[command('s_temp', 56)], true]);
  deliver('PROWT', '{');
  expect([pad.state.temp, pad.busy.state.kaiGuanZheZhao]).toEqual([56, false]);
});

test.each([true, false])(
  'if the pad misses a new set point, a report with the old one does not hide the overlay, and a toast says so. Connected: %s',
  async isConnected => {
    deliver('PROWT', statusText());
    broker.isConnected = isConnected;
    pad.setTemperature(56);
    await flushPromises();
    deliver('PROWT', statusText());
    expect(pad.busy.state.kaiGuanZheZhao).toBe(true);
    vi.advanceTimersByTime(10_000);
    expect([pad.busy.state.kaiGuanZheZhao, takeToast()]).toEqual([false, 'Operation timeout']);
  },
);

test('shows no values while the pad is offline, and queries them when it is back', async () => {
  deliver('PROWT', statusText());
  pad.openZoneTemperatures();
  const zones = new ZoneTemperatures(mockNavigation(navigation.openedRoutes[0]![1]));
  zones.mount();
  await advanceTime(2000);
  discardBrokerCalls();
  deliver('returnisonline', '{"isOnLine":false}');
  vi.advanceTimersByTime(1000);
  expect([pad.state.status, pad.state.temp, zones.state.zones[0]]).toEqual([undefined, NaN, undefined]);
  deliver('returnisonline', '{"isOnLine":true}');
  expect(takeBrokerCalls(mac)).toContain(`APPWT 1 {"method":"find","param":"", "time":${time + 3}}`);
  zones.unmount();
});

test.each([true, false])(
  'while disconnected, shows the overlay only if the command is sent after all (%s)',
  async reachable => {
    deliver('PROWT', statusText());
    Object.assign(broker, { isConnected: false, isReachable: reachable });
    pad.toggleButton('sleep');
    await flushPromises();
    const sent = takeBrokerCalls(mac).filter(step => step.includes('sleep'));
    expect([sent.length, pad.busy.state.kaiGuanZheZhao]).toEqual([Number(reachable), reachable]);
  },
);

test('offers an upgrade if the version is unknown or older than the latest one, and ignores an upgrade report without a code', () => {
  const upgradeOffers = [undefined, '{"isOnLine":true}', '{"isOnLine":true,"version":"V1.9"}'].map(text => {
    if (text) deliver('returnisonline', text);
    return pad.hasUpgrade;
  });
  expect(upgradeOffers).toEqual([false, true, false]);
  deliver('returnisonline', '{"isOnLine":true,"version":"V1.8"}');
  pad.guJianShengJi();
  expect([pad.hasUpgrade, ...takeBrokerCalls(mac)]).toEqual([
    true,
    `ServerProducerToClient 1 {"method":"upload","MAC":"${mac}","codeurl":"http://files/pad.bin"}`,
  ]);
  const toasts = ['{"method":"upload"}', '{"param":5}', '{"param":2}'].map(text => {
    deliver('ClientProducerToServer', text);
    return takeToast();
  });
  expect(toasts).toEqual([undefined, 'upgrade fails, error code: 5', ' Upgrade completed']);
});

test('the screen with the zones shows the last status and then each report, and the screen below stays up to date', () => {
  deliver('PROWT', statusText());
  pad.openZoneTemperatures();
  const zones = new ZoneTemperatures(mockNavigation(navigation.openedRoutes[0]![1]));
  zones.mount();
  expect([zones.state.zones.join(' '), ...takeBrokerCalls(mac)]).toEqual([
    '30 31 32 33 34 35 36 37 38 39',
    `APPWT 1 {"method":"find","time":${time}}`,
  ]);
  deliver('PROWT', statusText({ 12: 50 }));
  zones.unmount();
  deliver('PROWT', '{"param":[44]}');
  expect([zones.state.zones[2], pad.state.status?.temperature, pad.isButtonOn('switch')]).toEqual(['50', '44', false]);
});

test('formats faults, the color for a temperature, and the remaining time', () => {
  expect([3, 13, 29, 0, 10, 31, NaN].map(renderError)).toEqual([
    '3th sensor not connected',
    '3th sensor short circuit',
    '9th sensor high temperature alarm',
    ...Array<string>(4).fill(''),
  ]);
  const discColors = [20, 300, -100, undefined].map(reading => getColorByTemp(true, parseStatus([reading])));
  expect(discColors).toEqual(['#0064c8', '#006400', '#0064ff', '#DC944C']);
  expect([getTimeRemain({ hours: 5, minutes: 7 }), getTimeRemain({ hours: 12, minutes: NaN })]).toEqual([
    '05:07',
    '12:--',
  ]);
});

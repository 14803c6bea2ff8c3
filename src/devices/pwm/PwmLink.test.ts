import { expect, onTestFinished, test, vi } from 'vitest';

import { addListener } from '../../shell/events';
import { mqttInit } from '../../shell/links/mqtt';
import { takeBrokerCalls } from '../../testing/mocks';
import { dual, type GeneratorKind, single } from './kinds';
import { mac, advanceTime, report, samples, setUpGeneratorTests } from '../../testing/generator';

const { mocks, sendReport, open } = setUpGeneratorTests();

const find = 'APPWT 1 {"method":"find","param":"", "time":7}';
const askLimits = 'APPWT 1 {"method":"CH-SETTING","param":0, "time":7}';
const askSettings = 'APPWT 1 {"method":"SETTING","param":0, "time":7}';
const findPort = `findport 1 {method: "find", mac: "${mac}", commandContent: ""}`;
const screenSetUp = [
  ...['returnisonline', 'PROWT', 'returnport', 'ClientProducerToServer'].map(topic => `+${topic} 0`),
  find,
  askLimits,
  askSettings,
  findPort,
];

const returnPort = () => mocks.broker.deliver(`returnport${mac}`, '{IP:"10:0:0:50",PORT:5000}');
const status = report('pwm_return', samples.dual.status);

async function connectBluetooth() {
  await advanceTime(500);
  mocks.radio.advertise('near', 'velmorax-0f-2');
  await advanceTime(600);
  mocks.radio.sendNotification('near', status);
}

/** A loaded screen on this way, and a look at the commands that took any way since. */
async function openOver(transport: 1 | 2 | 3, kind: GeneratorKind = dual) {
  const generator = open(kind);
  generator.loadSample();
  await advanceTime(0);
  returnPort();
  if (transport === 2) await connectBluetooth();
  if (transport === 3) mocks.network.deliver(status);
  const sent = async () => {
    await advanceTime(0);
    return [
      ...takeBrokerCalls(mac).filter(step => step.startsWith('APPWT')),
      ...mocks.radio.writes.splice(0).map(([, text]) => `ble ${text}`),
      ...mocks.network.sent.splice(0).map(([to, text]) => `${to} ${text}`),
    ]
      .filter(text => !text.includes('AutoRsp'))
      .map(text => text.replace(/"time":\d+/, '"time":T'));
  };
  await sent();
  return { ...generator, sent };
}

test('what each page says as it opens, and the screen again when one has closed', () => {
  const closings: string[] = [];
  for (const event of ['refShuangLuPWMListener', 'refDanLuPWMListener', 'refSheBeiFenLei'] as const) {
    const listening = addListener(event, () => closings.push(event));
    onTestFinished(() => listening.remove());
  }
  for (const kind of [dual, single]) {
    const { screen, navigation, toLimits, toOperation } = open(kind);
    expect(takeBrokerCalls(mac)).toEqual(screenSetUp);
    const limits = toLimits();
    expect(takeBrokerCalls(mac)).toEqual([find, askLimits, findPort]);
    limits.unmount();
    expect(takeBrokerCalls(mac)).toEqual(screenSetUp);
    const operation = toOperation();
    const topics = ['PROWT', 'returnisonline', 'returnupdate', 'ClientProducerToServer'];
    expect(takeBrokerCalls(mac)).toEqual([...topics.map(topic => `+${topic} 1`), askSettings]);
    operation.unmount();
    expect(takeBrokerCalls(mac)).toEqual(screenSetUp);
    screen.unmount();
    closings.push(...navigation.openedRoutes.map(([route, params]) => `${route} ${Reflect.get(params!, 'title')}`));
  }
  expect(closings.join(', ')).toBe(
    'refShuangLuPWMListener, refShuangLuPWMListener, refSheBeiFenLei, PwmSettingPageScreen CH1 Settings, PwmCaoZuoScreen Bench, ' +
      'refDanLuPWMListener, refDanLuPWMListener, refSheBeiFenLei, PwmDanLuSettingPageScreen 输出参数, PwmDanLuCaoZuoScreen Bench',
  );
});

test.each([
  [1, 'APPWT 1', ' ', ''],
  [2, 'ble', '"add":null,', '"add":null,'],
  [3, '10.0.0.50:5000', '"add":null,', '"add":null,'],
] as const)(
  'the texts on way %d; a page above starts on it, but settings take the broker',
  async (transport, to, separator, singleSeparator) => {
    const two = await openOver(transport);
    two.screen.handleChangeMode(2);
    two.screen.onSliderReleased(two.screen.modes[0]!.rows[0]![1]!, 'frequency', 1500);
    const limits = two.toLimits();
    await advanceTime(0);
    expect((await two.sent()).filter(text => !/find|CH-SETTING/.test(text))).toEqual([
      `${to} {"method":"MODE","param":2,${separator}"time":T}`,
      `${to} {"method":"CH2-FREQ","param":[1,550],${separator}"time":T}`,
    ]);
    sendReport('CH-SETTING', samples.dual.limits);
    limits.setAnalogControl(1);
    expect(await two.sent()).toEqual([
      `${to} {"method":"CH1-SETTING","param":[0,1,3,150,1,1000,1,50],${separator}"time":T}`,
    ]);
    limits.unmount();
    two.screen.unmount();

    const one = await openOver(transport, single);
    const singleLimits = one.toLimits();
    await one.sent();
    sendReport('CH-SETTING', samples.single.limits);
    singleLimits.setAnalogControl(1);
    const slots = '[0,500,3,150,1,1000,1,33,1,10000,100,2000]';
    expect(await one.sent()).toEqual([`${to} {"method":"CH-SETTING","param":${slots},${singleSeparator}"time":T}`]);
    singleLimits.unmount();
    one.screen.unmount();

    const last = await openOver(transport);
    const operation = last.toOperation();
    await advanceTime(600);
    await last.sent();
    const setting = report('SETTING', [0, 0, 2]);
    [
      () => mocks.broker.deliver(`PROWT${mac}`, setting),
      () => mocks.radio.sendNotification('near', setting),
      () => mocks.network.deliver(setting),
    ][transport - 1]!();
    operation.sheBeiSet('LOCK', 1);
    expect([operation.state.settingParam?.SIGEMODE, operation.link.connType]).toEqual([2, transport]);
    expect(await last.sent()).toEqual(['APPWT 1 {"method":"LOCK","param":1, "time":T}']);
  },
);

test.each([2, 3] as const)('after a page the screen has way %d again, and hears each report once', async transport => {
  const { screen, toLimits } = await openOver(transport);
  for (const stay of [0, 6000]) {
    const page = toLimits();
    await advanceTime(stay);
    page.unmount();
    expect([screen.link.connType, mocks.radio.links.size]).toEqual([1, 0]);
    if (transport === 2) await connectBluetooth();
    else await advanceTime(0);
    const takeStatusSpy = vi.spyOn(Object.getPrototypeOf(screen) as { takeStatus(): true }, 'takeStatus').mockClear();
    if (transport === 2) mocks.radio.sendNotification('near', status);
    else mocks.network.deliver(status);
    mocks.broker.deliver(`PROWT${mac}`, status);
    expect([screen.link.connType, takeStatusSpy.mock.calls.length, mocks.network.sockets.size]).toEqual([
      transport,
      2,
      1,
    ]);
  }
});

test('a page on the LAN believes it for 15 s from its opening; one that was given no endpoint never learns it', async () => {
  const first = await openOver(3);
  await advanceTime(10_000);
  const page = first.toLimits();
  await advanceTime(14_999);
  expect(page.link.connType).toBe(3);
  await advanceTime(1);
  expect(page.link.connType).toBe(1);
  page.unmount();
  first.screen.unmount();

  const early = open(dual).toLimits();
  await advanceTime(0);
  returnPort();
  mocks.network.deliver(report('CH-SETTING', samples.dual.limits));
  expect([early.limits?.dutyUpper, early.link.connType]).toEqual([1000, 1]);
});

test('an unreadable datagram, or limits that are none, end the use of the LAN', async () => {
  const { screen } = await openOver(3);
  for (const text of ['nonsense', report('CH-SETTING', [1])]) {
    mocks.network.deliver(status);
    expect(screen.link.connType).toBe(3);
    mocks.network.deliver(text);
    expect([screen.link.connType, screen.isLoaded]).toEqual([1, true]);
  }
});

test('whichever of screen and page connects, the other follows; an attempt that was handed over may come to nothing', async () => {
  const { screen, toOperation } = open(dual);
  mocks.radio.works.connect = false;
  await advanceTime(500);
  mocks.radio.advertise('near', 'velmorax-0f');
  const page = toOperation();
  const { state } = page.link.bluetooth;
  expect(state.connStat).toBe(1);
  await advanceTime(500);
  expect(state.connStat).toBe(2);
  mocks.radio.works.connect = true;
  await connectBluetooth();
  expect([screen.link.connType, state.connStat]).toEqual([1, 3]);
  await advanceTime(5600);
  mocks.radio.sendNotification('near', status);
  expect([screen.link.connType, page.link.connType]).toEqual([2, 2]);
});

test('a write during an outage goes out once, over what another phone has written meanwhile, or never', async () => {
  const { toLimits, sent } = await openOver(1, single);
  const page = toLimits();
  sendReport('CH-SETTING', samples.single.limits);
  await sent();
  mocks.broker.isUp = mocks.broker.isReachable = false;
  page.setAnalogControl(1);
  await advanceTime(0);
  mocks.broker.isReachable = true;
  page.setAnalogControl(2);
  const params = async () => (await sent()).map(text => /"param":(.*), ?"time"/.exec(text)![1]);
  expect(await params()).toEqual(['""', '0', '0', '""', '0']);
  for (const _ of ['the answer', 'another']) sendReport('CH-SETTING', samples.single.limits.with(5, 900));
  expect(await params()).toEqual(['[0,500,3,150,1,900,2,33,1,10000,100,2000]']);

  mocks.broker.isUp = false;
  page.setAnalogControl(1);
  expect(await params()).toEqual(['""', '0', '0', '""', '0']);
  page.unmount();
  expect((await params())[0]).toBe('[0,500,3,150,1,900,1,33,1,10000,100,2000]');
});

async function limitsAfterOutage(transport: 1 | 2) {
  const { toLimits, sent } = await openOver(transport, single);
  const page = toLimits();
  await advanceTime(0);
  sendReport('CH-SETTING', samples.single.limits);
  const outage = async () => {
    mocks.broker.isUp = false;
    mqttInit();
    await advanceTime(2000);
    await sent();
  };
  await outage();
  return { page, sent, outage };
}

test('a generator that comes back after an outage is asked for its limits, and the next change goes out', async () => {
  const { page, sent } = await limitsAfterOutage(1);
  mocks.broker.deliver(`returnisonline${mac}`, '{"isOnLine":true}');
  expect((await sent()).at(-1)).toContain('"method":"CH-SETTING","param":0');
  // On a slow line the second answer comes behind the first change.
  for (const change of [() => page.setAnalogControl(1), () => page.setAnalogMax(4)]) {
    sendReport('CH-SETTING', samples.single.limits);
    change();
  }
  expect((await sent()).map(text => /\[.*\]/.exec(text)?.[0])).toEqual([
    '[0,500,3,150,1,1000,1,33,1,10000,100,2000]',
    '[0,500,3,150,1,1000,1,40,1,10000,100,2000]',
  ]);
});

test('over Bluetooth a change goes out at once after an outage, and what only the broker was asked for counts', async () => {
  const { page, sent, outage } = await limitsAfterOutage(2);
  page.setAnalogControl(1);
  expect(await sent()).toEqual([expect.stringMatching('^ble .*CH-SETTING')]);
  await outage();
  sendReport('CH-SETTING', samples.single.limits.with(5, 900));
  expect(page.limits?.dutyUpper).toBe(900);
});

test('over Bluetooth a page hears the answer to a change that was made as soon as it had opened', async () => {
  const page = (await openOver(2, single)).toLimits();
  sendReport('CH-SETTING', samples.single.limits);
  page.setAnalogControl(1);
  await advanceTime(0);
  mocks.radio.sendNotification('near', report('CH-SETTING', samples.single.limits.with(6, 1)));
  expect(page.limits?.analogControlMode).toBe(1);
});

test.each([
  ['at once', 0, undefined],
  ['while the page scans', 500, undefined],
  ['while it connects', 500, 50],
  ['during the check', 500, 300],
  ['when both are linked', 500, 6000],
])('closed %s, in either order, screen and page leave nothing', async (_, scanned, connected) => {
  for (const pageFirst of [true, false]) {
    const { screen, toOperation } = open(dual);
    const page = toOperation();
    await advanceTime(scanned);
    if (connected) {
      mocks.radio.advertise('near', 'velmorax-0f');
      await advanceTime(connected);
    }
    for (const one of pageFirst ? [page, screen] : [screen, page]) one.unmount();
    await advanceTime(100);
    const { radio, network } = mocks;
    const left = [
      radio.links.size,
      radio.notifyingIds.size,
      radio.listeners(),
      network.sockets.size,
      vi.getTimerCount(),
    ];
    expect([radio.scanning, ...left]).toEqual([false, 0, 0, 0, 0, 0]);
  }
});

import { expect, onTestFinished, test, vi } from 'vitest';

import { addListener } from '../../shell/events';
import { mqttInit } from '../../shell/links/mqtt';
import { brokerSteps } from '../../testing/desk';
import { dual, type Kind, single } from './kinds';
import { mac, pass, report, samples, testGenerator } from '../../testing/generator';

const { desk, say, open } = testGenerator();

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

const returnPort = () => desk.broker.say(`returnport${mac}`, '{IP:"10:0:0:50",PORT:5000}');
const status = report('pwm_return', samples.dual.status);

async function linked() {
  await pass(500);
  desk.radio.see('near', 'velmorax-0f-2');
  await pass(600);
  desk.radio.say('near', status);
}

/** A loaded screen on this way, and a look at the commands that took any way since. */
async function on(way: 1 | 2 | 3, kind: Kind = dual) {
  const generator = open(kind);
  generator.load();
  await pass(0);
  returnPort();
  if (way === 2) await linked();
  if (way === 3) desk.network.say(status);
  const sent = async () => {
    await pass(0);
    return [
      ...brokerSteps(mac).filter(step => step.startsWith('APPWT')),
      ...desk.radio.written.splice(0).map(([, text]) => `ble ${text}`),
      ...desk.network.sent.splice(0).map(([to, text]) => `${to} ${text}`),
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
    const { screen, place, toLimits, toOperation } = open(kind);
    expect(brokerSteps(mac)).toEqual(screenSetUp);
    const limits = toLimits();
    expect(brokerSteps(mac)).toEqual([find, askLimits, findPort]);
    limits.end();
    expect(brokerSteps(mac)).toEqual(screenSetUp);
    const operation = toOperation();
    const topics = ['PROWT', 'returnisonline', 'returnupdate', 'ClientProducerToServer'];
    expect(brokerSteps(mac)).toEqual([...topics.map(topic => `+${topic} 1`), askSettings]);
    operation.end();
    expect(brokerSteps(mac)).toEqual(screenSetUp);
    screen.end();
    closings.push(...place.opened.map(([route, params]) => `${route} ${Reflect.get(params!, 'title')}`));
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
  async (way, to, gap, singleGap) => {
    const two = await on(way);
    two.screen.handleChangeMode(2);
    two.screen.slid(two.screen.modes[0]!.lines[0]![1]!, 'frequency', 1500);
    const limits = two.toLimits();
    await pass(0);
    expect((await two.sent()).filter(text => !/find|CH-SETTING/.test(text))).toEqual([
      `${to} {"method":"MODE","param":2,${gap}"time":T}`,
      `${to} {"method":"CH2-FREQ","param":[1,550],${gap}"time":T}`,
    ]);
    say('CH-SETTING', samples.dual.limits);
    limits.setAnalogControl(1);
    expect(await two.sent()).toEqual([`${to} {"method":"CH1-SETTING","param":[0,1,3,150,1,1000,1,50],${gap}"time":T}`]);
    limits.end();
    two.screen.end();

    const one = await on(way, single);
    const own = one.toLimits();
    await one.sent();
    say('CH-SETTING', samples.single.limits);
    own.setAnalogControl(1);
    const slots = '[0,500,3,150,1,1000,1,33,1,10000,100,2000]';
    expect(await one.sent()).toEqual([`${to} {"method":"CH-SETTING","param":${slots},${singleGap}"time":T}`]);
    own.end();
    one.screen.end();

    const last = await on(way);
    const operation = last.toOperation();
    await pass(600);
    await last.sent();
    const setting = report('SETTING', [0, 0, 2]);
    [
      () => desk.broker.say(`PROWT${mac}`, setting),
      () => desk.radio.say('near', setting),
      () => desk.network.say(setting),
    ][way - 1]!();
    operation.sheBeiSet('LOCK', 1);
    expect([operation.state.settingParam?.SIGEMODE, operation.link.connType]).toEqual([2, way]);
    expect(await last.sent()).toEqual(['APPWT 1 {"method":"LOCK","param":1, "time":T}']);
  },
);

test.each([2, 3] as const)('after a page the screen has way %d again, and hears each report once', async way => {
  const { screen, toLimits } = await on(way);
  for (const stay of [0, 6000]) {
    const page = toLimits();
    await pass(stay);
    page.end();
    expect([screen.link.connType, desk.radio.links.size]).toEqual([1, 0]);
    if (way === 2) await linked();
    else await pass(0);
    const taken = vi.spyOn(Object.getPrototypeOf(screen) as { takeStatus(): true }, 'takeStatus').mockClear();
    if (way === 2) desk.radio.say('near', status);
    else desk.network.say(status);
    desk.broker.say(`PROWT${mac}`, status);
    expect([screen.link.connType, taken.mock.calls.length, desk.network.sockets.size]).toEqual([way, 2, 1]);
  }
});

test('a page on the LAN believes it for 15 s from its opening; one that was given no endpoint never learns it', async () => {
  const first = await on(3);
  await pass(10_000);
  const page = first.toLimits();
  await pass(14_999);
  expect(page.link.connType).toBe(3);
  await pass(1);
  expect(page.link.connType).toBe(1);
  page.end();
  first.screen.end();

  const early = open(dual).toLimits();
  await pass(0);
  returnPort();
  desk.network.say(report('CH-SETTING', samples.dual.limits));
  expect([early.limits?.dutyUpper, early.link.connType]).toEqual([1000, 1]);
});

test('an unreadable datagram, or limits that are none, end the use of the LAN', async () => {
  const { screen } = await on(3);
  for (const text of ['nonsense', report('CH-SETTING', [1])]) {
    desk.network.say(status);
    expect(screen.link.connType).toBe(3);
    desk.network.say(text);
    expect([screen.link.connType, screen.isLoaded]).toEqual([1, true]);
  }
});

test('whichever of screen and page connects, the other follows; an attempt that was handed over may come to nothing', async () => {
  const { screen, toOperation } = open(dual);
  desk.radio.works.connect = false;
  await pass(500);
  desk.radio.see('near', 'velmorax-0f');
  const page = toOperation();
  const { state } = page.link.nearby;
  expect(state.connStat).toBe(1);
  await pass(500);
  expect(state.connStat).toBe(2);
  desk.radio.works.connect = true;
  await linked();
  expect([screen.link.connType, state.connStat]).toEqual([1, 3]);
  await pass(5600);
  desk.radio.say('near', status);
  expect([screen.link.connType, page.link.connType]).toEqual([2, 2]);
});

test('a write during an outage goes out once, over what another phone has written meanwhile, or never', async () => {
  const { toLimits, sent } = await on(1, single);
  const page = toLimits();
  say('CH-SETTING', samples.single.limits);
  await sent();
  desk.broker.up = desk.broker.reachable = false;
  page.setAnalogControl(1);
  await pass(0);
  desk.broker.reachable = true;
  page.setAnalogControl(2);
  const params = async () => (await sent()).map(text => /"param":(.*), ?"time"/.exec(text)![1]);
  expect(await params()).toEqual(['""', '0', '0', '""', '0']);
  for (const _ of ['the answer', 'another']) say('CH-SETTING', samples.single.limits.with(5, 900));
  expect(await params()).toEqual(['[0,500,3,150,1,900,2,33,1,10000,100,2000]']);

  desk.broker.up = false;
  page.setAnalogControl(1);
  expect(await params()).toEqual(['""', '0', '0', '""', '0']);
  page.end();
  expect((await params())[0]).toBe('[0,500,3,150,1,900,1,33,1,10000,100,2000]');
});

async function limitsAfterOutage(way: 1 | 2) {
  const { toLimits, sent } = await on(way, single);
  const page = toLimits();
  await pass(0);
  say('CH-SETTING', samples.single.limits);
  const outage = async () => {
    desk.broker.up = false;
    mqttInit();
    await pass(2000);
    await sent();
  };
  await outage();
  return { page, sent, outage };
}

test('a generator that comes back after an outage is asked for its limits, and the next change goes out', async () => {
  const { page, sent } = await limitsAfterOutage(1);
  desk.broker.say(`returnisonline${mac}`, '{"isOnLine":true}');
  expect((await sent()).at(-1)).toContain('"method":"CH-SETTING","param":0');
  // On a slow line the second answer comes behind the first change.
  for (const change of [() => page.setAnalogControl(1), () => page.setAnalogMax(4)]) {
    say('CH-SETTING', samples.single.limits);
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
  say('CH-SETTING', samples.single.limits.with(5, 900));
  expect(page.limits?.dutyUpper).toBe(900);
});

test('over Bluetooth a page hears the answer to a change that was made as soon as it had opened', async () => {
  const page = (await on(2, single)).toLimits();
  say('CH-SETTING', samples.single.limits);
  page.setAnalogControl(1);
  await pass(0);
  desk.radio.say('near', report('CH-SETTING', samples.single.limits.with(6, 1)));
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
    await pass(scanned);
    if (connected) {
      desk.radio.see('near', 'velmorax-0f');
      await pass(connected);
    }
    for (const one of pageFirst ? [page, screen] : [screen, page]) one.end();
    await pass(100);
    const { radio, network } = desk;
    const left = [radio.links.size, radio.notifying.size, radio.listeners(), network.sockets.size, vi.getTimerCount()];
    expect([radio.scanning, ...left]).toEqual([false, 0, 0, 0, 0, 0]);
  }
});

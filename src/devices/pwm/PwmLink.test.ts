import { expect, onTestFinished, test, vi } from 'vitest';

import { addListener } from '../../shell/events';
import { type ConnType, transports } from '../../shell/links/LanLink';
import { mqttInit } from '../../shell/links/mqtt';
import { takeBrokerCalls } from '../../testing/mocks';
import { dual, type GeneratorKind, single } from './generatorKinds';
import { mac, reportText, samples, setUpGeneratorTests } from '../../testing/generator';
import { advanceTime, flushPromises } from '../../testing/time';
import { connStats } from '../kit/link/BluetoothConnector';

const { mocks, sendReport, openGenerator } = setUpGeneratorTests();

const statusQuery = 'APPWT 1 {"method":"find","param":"", "time":7}';
const limitsQuery = 'APPWT 1 {"method":"CH-SETTING","param":0, "time":7}';
const settingsQuery = 'APPWT 1 {"method":"SETTING","param":0, "time":7}';
const findPortQuery = `findport 1 {method: "find", mac: "${mac}", commandContent: ""}`;
const screenQueries = [
  ...['returnisonline', 'PROWT', 'returnport', 'ClientProducerToServer'].map(topic => `+${topic} 0`),
  statusQuery,
  limitsQuery,
  settingsQuery,
  findPortQuery,
];

const returnPort = () => mocks.broker.deliver(`returnport${mac}`, '{IP:"10:0:0:50",PORT:5000}');
const status = reportText('pwm_return', samples.dual.status);

async function connectBluetooth() {
  await advanceTime(500);
  mocks.radio.advertise('near', 'velmorax-0f-2');
  await advanceTime(600);
  mocks.radio.sendNotification('near', status);
}

/**
 * Opens a generator's screen that uses this transport. `takeSentCommands` returns the commands that were sent over any
 * transport since its last call.
 */
async function openGeneratorOver(transport: ConnType, kind: GeneratorKind = dual) {
  const generator = openGenerator(kind);
  generator.reportSample();
  await flushPromises();
  returnPort();
  if (transport === transports.bluetooth) await connectBluetooth();
  if (transport === transports.lan) mocks.network.deliver(status);
  const takeSentCommands = async () => {
    await flushPromises();
    return [
      ...takeBrokerCalls(mac).filter(step => step.startsWith('APPWT')),
      ...mocks.radio.writes.splice(0).map(([, text]) => `ble ${text}`),
      ...mocks.network.sent.splice(0).map(([to, text]) => `${to} ${text}`),
    ]
      .filter(text => !text.includes('AutoRsp'))
      .map(text => text.replace(/"time":\d+/, '"time":T'));
  };
  await takeSentCommands();
  return { ...generator, takeSentCommands };
}

test('each screen sends its queries when it opens, and the main screen again when a subpage has closed', () => {
  const closings: string[] = [];
  for (const event of ['refShuangLuPWMListener', 'refDanLuPWMListener', 'refSheBeiFenLei'] as const) {
    const listening = addListener(event, () => closings.push(event));
    onTestFinished(() => listening.remove());
  }
  for (const kind of [dual, single]) {
    const { screen, navigation, openLimits, openOperation } = openGenerator(kind);
    expect(takeBrokerCalls(mac)).toEqual(screenQueries);
    const limits = openLimits();
    expect(takeBrokerCalls(mac)).toEqual([statusQuery, limitsQuery, findPortQuery]);
    limits.unmount();
    expect(takeBrokerCalls(mac)).toEqual(screenQueries);
    const operation = openOperation();
    const topics = ['PROWT', 'returnisonline', 'returnupdate', 'ClientProducerToServer'];
    expect(takeBrokerCalls(mac)).toEqual([...topics.map(topic => `+${topic} 1`), settingsQuery]);
    operation.unmount();
    expect(takeBrokerCalls(mac)).toEqual(screenQueries);
    screen.unmount();
    closings.push(...navigation.openedRoutes.map(([route, params]) => `${route} ${Reflect.get(params!, 'title')}`));
  }
  expect(closings.join(', ')).toBe(
    'refShuangLuPWMListener, refShuangLuPWMListener, refSheBeiFenLei, PwmSettingPageScreen CH1 Settings, PwmCaoZuoScreen Bench, ' +
      'refDanLuPWMListener, refDanLuPWMListener, refSheBeiFenLei, PwmDanLuSettingPageScreen 输出参数, PwmDanLuCaoZuoScreen Bench',
  );
});

test.each([
  [transports.broker, 'APPWT 1', ' ', ''],
  [transports.bluetooth, 'ble', '"add":null,', '"add":null,'],
  [transports.lan, '10.0.0.50:5000', '"add":null,', '"add":null,'],
] as const)(
  'over transport %d, commands have the right format, and subpages start with it but send settings over the broker',
  async (transport, to, separator, singleSeparator) => {
    const dualGenerator = await openGeneratorOver(transport);
    dualGenerator.screen.handleChangeMode(2);
    dualGenerator.screen.sendSliderValue(dualGenerator.screen.modes[0]!.rows[0]![1]!, 'frequency', 1500);
    const limits = dualGenerator.openLimits();
    await flushPromises();
    expect((await dualGenerator.takeSentCommands()).filter(text => !/find|CH-SETTING/.test(text))).toEqual([
      `${to} {"method":"MODE","param":2,${separator}"time":T}`,
      `${to} {"method":"CH2-FREQ","param":[1,550],${separator}"time":T}`,
    ]);
    sendReport('CH-SETTING', samples.dual.limits);
    limits.setAnalogControl(1);
    expect(await dualGenerator.takeSentCommands()).toEqual([
      `${to} {"method":"CH1-SETTING","param":[0,1,3,150,1,1000,1,50],${separator}"time":T}`,
    ]);
    limits.unmount();
    dualGenerator.screen.unmount();

    const singleGenerator = await openGeneratorOver(transport, single);
    const singleLimits = singleGenerator.openLimits();
    await singleGenerator.takeSentCommands();
    sendReport('CH-SETTING', samples.single.limits);
    singleLimits.setAnalogControl(1);
    const slots = '[0,500,3,150,1,1000,1,33,1,10000,100,2000]';
    expect(await singleGenerator.takeSentCommands()).toEqual([
      `${to} {"method":"CH-SETTING","param":${slots},${singleSeparator}"time":T}`,
    ]);
    singleLimits.unmount();
    singleGenerator.screen.unmount();

    const last = await openGeneratorOver(transport);
    const operation = last.openOperation();
    await advanceTime(600);
    await last.takeSentCommands();
    const setting = reportText('SETTING', [0, 0, 2]);
    if (transport === transports.broker) mocks.broker.deliver(`PROWT${mac}`, setting);
    if (transport === transports.bluetooth) mocks.radio.sendNotification('near', setting);
    if (transport === transports.lan) mocks.network.deliver(setting);
    operation.sheBeiSet('LOCK', 1);
    expect([operation.state.settingParam?.SIGEMODE, operation.link.connType]).toEqual([2, transport]);
    expect(await last.takeSentCommands()).toEqual(['APPWT 1 {"method":"LOCK","param":1, "time":T}']);
  },
);

test.each([transports.bluetooth, transports.lan])(
  'uses transport %d again after a subpage, and gets each report once',
  async transport => {
    const { screen, openLimits } = await openGeneratorOver(transport);
    for (const openFor of [0, 6000]) {
      const page = openLimits();
      await advanceTime(openFor);
      page.unmount();
      expect([screen.link.connType, mocks.radio.links.size]).toEqual([transports.broker, 0]);
      if (transport === transports.bluetooth) await connectBluetooth();
      else await flushPromises();
      const applyStatusSpy = vi
        .spyOn(Object.getPrototypeOf(screen) as { applyStatus(): true }, 'applyStatus')
        .mockClear();
      if (transport === transports.bluetooth) mocks.radio.sendNotification('near', status);
      else mocks.network.deliver(status);
      mocks.broker.deliver(`PROWT${mac}`, status);
      expect([screen.link.connType, applyStatusSpy.mock.calls.length, mocks.network.sockets.size]).toEqual([
        transport,
        2,
        1,
      ]);
    }
  },
);

test.each(Object.values(transports))(
  'the pages of a generator say that it is offline, unless transport %d is a direct one',
  async transport => {
    const { screen, openLimits, openOperation } = await openGeneratorOver(transport);
    const reportPresence = (isOnLine: boolean) =>
      mocks.broker.deliver(`returnisonline${mac}`, JSON.stringify({ isOnLine, version: 'V1' }));
    await advanceTime(10_000);
    // Some other reports are ignored for a while after a direct command.
    screen.handleChangeMode(1);
    reportPresence(false);
    await advanceTime(1000);
    expect(screen.link.isOnline).toBe(transport !== transports.broker);
    // A new page may still connect.
    expect(openLimits().link.isOnline).toBe(transport !== transports.broker || undefined);
    // The settings are always sent over the broker.
    expect(openOperation().rows[1]).toMatchObject({ kind: 'warning' });
    await advanceTime(30_000);
    expect(screen.link.isOnline).toBe(false);
    reportPresence(true);
    expect(screen.link.isOnline).toBe(true);
  },
);

test('a subpage uses the LAN for 15 s without a datagram, but not if it opened before the device reported its address', async () => {
  const first = await openGeneratorOver(transports.lan);
  await advanceTime(10_000);
  const page = first.openLimits();
  await advanceTime(14_999);
  expect(page.link.connType).toBe(transports.lan);
  await advanceTime(1);
  expect(page.link.connType).toBe(transports.broker);
  page.unmount();
  first.screen.unmount();

  const early = openGenerator(dual).openLimits();
  await flushPromises();
  returnPort();
  mocks.network.deliver(reportText('CH-SETTING', samples.dual.limits));
  expect([early.limits?.dutyUpper, early.link.connType]).toEqual([1000, transports.broker]);
});

test('over Bluetooth, queries what the generator has not reported over the broker after a second', async () => {
  const { screen, openLimits, openOperation } = openGenerator(dual);
  await connectBluetooth();
  sendReport('SETTING', [1201, 109]);
  const takeQueries = () => mocks.radio.writes.splice(0).flatMap(([, text]) => /SETTING.*/.exec(text)?.[0] ?? []);
  await advanceTime(900);
  expect([takeQueries(), screen.isLoaded]).toEqual([[], false]);
  await advanceTime(100);
  expect(takeQueries()).toEqual([expect.stringMatching(/^SETTING","param":0,"add":null,"time":\d+}$/)]);
  mocks.radio.sendNotification('near', reportText('CH-SETTING', samples.dual.limits));
  expect([screen.isLoaded, screen.link.isOnline]).toEqual([true, true]);

  for (const openPage of [openLimits, openOperation]) {
    const page = openPage();
    await advanceTime(1000);
    expect(takeQueries()).toHaveLength(1);
    page.unmount();
    await connectBluetooth();
    await advanceTime(10_000);
    expect(takeQueries()).toEqual([]);
  }
});

test('on the LAN, a subpage gets its data from a generator that the broker does not reach', async () => {
  const { takeSentCommands, openLimits, openOperation } = await openGeneratorOver(transports.lan);
  for (const [openPage, method] of [
    [openLimits, 'CH-SETTING'],
    [openOperation, 'SETTING'],
  ] as const) {
    const page = openPage();
    await takeSentCommands();
    await advanceTime(1000);
    expect(await takeSentCommands()).toEqual([`10.0.0.50:5000 {"method":"${method}","param":0,"add":null,"time":T}`]);
    page.unmount();
    // The main screen takes the socket back.
    await flushPromises();
    mocks.network.deliver(status);
  }
});

test('an unreadable datagram or invalid limits end the use of the LAN', async () => {
  const { screen } = await openGeneratorOver(transports.lan);
  for (const text of ['nonsense', reportText('CH-SETTING', [1])]) {
    mocks.network.deliver(status);
    expect(screen.link.connType).toBe(transports.lan);
    mocks.network.deliver(text);
    expect([screen.link.connType, screen.isLoaded]).toEqual([transports.broker, true]);
  }
});

test('the main screen and a subpage share a Bluetooth connection, even if the first attempt to connect has failed', async () => {
  const { screen, openOperation } = openGenerator(dual);
  mocks.radio.works.connect = false;
  await advanceTime(500);
  mocks.radio.advertise('near', 'velmorax-0f');
  const page = openOperation();
  const { state } = page.link.bluetooth;
  expect(state.connStat).toBe(connStats.connecting);
  await advanceTime(500);
  expect(state.connStat).toBe(connStats.disconnected);
  mocks.radio.works.connect = true;
  await connectBluetooth();
  expect([screen.link.connType, state.connStat]).toEqual([transports.broker, connStats.connected]);
  await advanceTime(5600);
  mocks.radio.sendNotification('near', status);
  expect([screen.link.connType, page.link.connType]).toEqual([transports.bluetooth, transports.bluetooth]);
});

test('a change that was made while disconnected is sent once, with the limits that another phone has set meanwhile', async () => {
  const { openLimits, takeSentCommands } = await openGeneratorOver(transports.broker, single);
  const page = openLimits();
  sendReport('CH-SETTING', samples.single.limits);
  await takeSentCommands();
  Object.assign(mocks.broker, { isConnected: false, isReachable: false });
  page.setAnalogControl(1);
  await flushPromises();
  mocks.broker.isReachable = true;
  page.setAnalogControl(2);
  const takeSentParams = async () => (await takeSentCommands()).map(text => /"param":(.*), ?"time"/.exec(text)![1]);
  expect(await takeSentParams()).toEqual(['""', '0', '0', '""', '0']);
  for (const _ of ['reply', 'second reply']) sendReport('CH-SETTING', samples.single.limits.with(5, 900));
  expect(await takeSentParams()).toEqual(['[0,500,3,150,1,900,2,33,1,10000,100,2000]']);

  mocks.broker.isConnected = false;
  page.setAnalogControl(1);
  expect(await takeSentParams()).toEqual(['""', '0', '0', '""', '0']);
  page.unmount();
  expect((await takeSentParams())[0]).toBe('[0,500,3,150,1,900,1,33,1,10000,100,2000]');
});

async function openLimitsAfterReconnect(transport: ConnType) {
  const { openLimits, takeSentCommands } = await openGeneratorOver(transport, single);
  const page = openLimits();
  await flushPromises();
  sendReport('CH-SETTING', samples.single.limits);
  const reconnect = async () => {
    mocks.broker.isConnected = false;
    mqttInit();
    await advanceTime(2000);
    await takeSentCommands();
  };
  await reconnect();
  return { page, takeSentCommands, reconnect };
}

test('the limits are queried when the generator comes online after a reconnect, and the next change is sent', async () => {
  const { page, takeSentCommands } = await openLimitsAfterReconnect(transports.broker);
  mocks.broker.deliver(`returnisonline${mac}`, '{"isOnLine":true}');
  expect((await takeSentCommands()).at(-1)).toContain('"method":"CH-SETTING","param":0');
  // On a slow connection, the second reply arrives after the first change.
  for (const change of [() => page.setAnalogControl(1), () => page.setAnalogMax(4)]) {
    sendReport('CH-SETTING', samples.single.limits);
    change();
  }
  expect((await takeSentCommands()).map(text => /\[.*\]/.exec(text)?.[0])).toEqual([
    '[0,500,3,150,1,1000,1,33,1,10000,100,2000]',
    '[0,500,3,150,1,1000,1,40,1,10000,100,2000]',
  ]);
});

test('after a reconnect to the broker, changes over Bluetooth are sent at once, and replies over the broker are accepted', async () => {
  const { page, takeSentCommands, reconnect } = await openLimitsAfterReconnect(transports.bluetooth);
  page.setAnalogControl(1);
  expect(await takeSentCommands()).toEqual([expect.stringMatching('^ble .*CH-SETTING')]);
  await reconnect();
  sendReport('CH-SETTING', samples.single.limits.with(5, 900));
  expect(page.limits?.dutyUpper).toBe(900);
});

test('a subpage accepts the reply over Bluetooth to a change that was made right after it opened', async () => {
  const page = (await openGeneratorOver(transports.bluetooth, single)).openLimits();
  sendReport('CH-SETTING', samples.single.limits);
  page.setAnalogControl(1);
  await flushPromises();
  mocks.radio.sendNotification('near', reportText('CH-SETTING', samples.single.limits.with(6, 1)));
  expect(page.limits?.analogControlMode).toBe(1);
});

test.each([
  ['immediately', 0, undefined],
  ['while the subpage scans', 500, undefined],
  ['while it connects', 500, 50],
  ['while the connection is verified', 500, 300],
  ['when both are connected', 500, 6000],
])('leaves no connection or timer if screen and subpage close %s in any order', async (_, scanned, connected) => {
  for (const pageFirst of [true, false]) {
    const { screen, openOperation } = openGenerator(dual);
    const page = openOperation();
    await advanceTime(scanned);
    if (connected) {
      mocks.radio.advertise('near', 'velmorax-0f');
      await advanceTime(connected);
    }
    for (const openScreen of pageFirst ? [page, screen] : [screen, page]) openScreen.unmount();
    await advanceTime(100);
    const { radio, network } = mocks;
    const remaining = [
      radio.links.size,
      radio.notifyingIds.size,
      radio.listeners(),
      network.sockets.size,
      vi.getTimerCount(),
    ];
    expect([radio.scanning, ...remaining]).toEqual([false, 0, 0, 0, 0, 0]);
  }
});

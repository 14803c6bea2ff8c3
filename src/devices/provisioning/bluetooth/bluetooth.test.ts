import { describe, expect, test, vi } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { BleModuleYinXiang } from '../../../shell/links/BleModule';
import { emit } from '../../../shell/events';
import { globals } from '../../../shell/globals';
import { t } from '../../../shell/i18n';
import { mockBroker, takeToast } from '../../../testing/mocks';
import { mockBluetooth } from '../../../testing/radios';
import { signInExpired, registrationPath, setUpProvisioningTest } from '../../../testing/provisioning';
import { advanceTime, flushPromises } from '../../../testing/time';
import { BluetoothSetup } from './BluetoothSetup';
import { BluetoothScan } from './BluetoothScan';

const mac = '0A:1B';

async function openScan(...names: string[]) {
  const mocks = setUpProvisioningTest();
  const radio = mockBluetooth(BleModuleYinXiang);
  const { screen, navigation } = await mocks.open(BluetoothScan);
  for (const name of [...names, ...names]) radio.advertise(name, name);
  return { ...mocks, radio, scan: screen, navigation, listedIds: () => screen.state.data.map(({ id }) => id) };
}

describe('the Bluetooth search', () => {
  test.each([
    [['Velmorax-5c', 'Fridge'], ['Velmorax-5c']],
    [['velmorax-5c', 'my velm'], []],
    [['my velm'], []],
    [['Velmora-App-1'], []],
  ])('if it finds %j, it connects to %j without a tap', async (names, connectedIds) => {
    const { radio, navigation } = await openScan(...names);
    await advanceTime(10_100);
    expect([[...radio.links], radio.scanning, navigation.openedRoutes]).toEqual([connectedIds, false, []]);
  });

  test.each([
    [' VELMORAX-App-26 ', 'BlueYinXiangJsonControlScreen'],
    ['QZ-1', 'BlueYinXiangControlScreen'],
  ])('for the speaker %s, it opens %s', async (id, route) => {
    const { scan, navigation } = await openScan(id);
    scan.handleDevicePress({ id });
    expect([navigation.openedRoutes, scan.state.scaning]).toEqual([
      [[route, { lianJieMAC: id, deviceName: id }]],
      false,
    ]);
  });

  test.each([
    [{}, 1800, true],
    [{ discover: false }, 1500, true],
    [{ service: false }, 3500, false],
  ])('with the radio options %j, it queries the product once, after %i ms', async (works, delay, isMonitoring) => {
    const { radio, scan, listedIds } = await openScan('velm-1', 'velm-2');
    Object.assign(radio.works, works);
    scan.handleDevicePress({ id: 'velm-2' });
    await advanceTime(100 + 20_000);
    const time = 1_700_000_000_100 + delay;
    expect(radio.writes).toEqual([['velm-2', `{"method":"prdt","type":"get","time":${time}}`]]);
    expect([radio.notifyingIds.size > 0, listedIds()]).toEqual([isMonitoring, ['velm-2']]);
  });

  test('opens the Wi-Fi form once, receives replies below it, and searches only while it is the top screen', async () => {
    const { radio, scan, navigation, listedIds } = await openScan('velm-1');
    await advanceTime(12_000);
    for (const _ of [1, 2]) radio.sendNotification('velm-1', `{"method":"prdt","MAC":"${mac}","model":["X"]}`);
    expect(navigation.openedRoutes).toMatchObject([['WifiTianXieLanYaScreen', { macAddress: mac, childModel: ['X'] }]]);
    navigation.setCovered(true);
    radio.sendNotification('velm-1', '{"method":"wificfg","recv":0}');
    radio.setState('PoweredOff');
    radio.setState('PoweredOn');
    await flushPromises();
    expect([globals.LanYaPeiDui, radio.scanning]).toEqual([0, false]);

    navigation.setCovered(false);
    emit('disconnectMvlBle');
    radio.setState('PoweredOff');
    radio.setState('PoweredOn');
    await flushPromises();
    expect([radio.links.size, scan.state.isConnected, radio.scanning, listedIds()]).toEqual([
      0,
      false,
      true,
      ['velm-1'],
    ]);
  });

  test('asks the user to turn on Bluetooth, and starts the search when that is done', async () => {
    const mocks = setUpProvisioningTest();
    const radio = mockBluetooth(BleModuleYinXiang);
    radio.state = 'PoweredOff';
    const { screen } = await mocks.open(BluetoothScan);
    expect([screen.phoneSettingsPrompt.state.scanTiShi, radio.scanning]).toEqual([t('请先打开蓝牙'), false]);
    radio.setState('PoweredOn');
    await flushPromises();
    expect(radio.scanning).toBe(true);
  });

  test('searches for ten seconds after the user has answered whether the app may use Bluetooth', async () => {
    const mocks = setUpProvisioningTest();
    const radio = mockBluetooth(BleModuleYinXiang);
    radio.state = 'Unknown';
    const { screen } = await mocks.open(BluetoothScan);
    await advanceTime(9000);
    expect([screen.state.scaning, radio.scanning, alerts.length]).toEqual([true, false, 0]);
    radio.setState('PoweredOn');
    await advanceTime(9900);
    radio.advertise('velm-1', 'velm-1');
    expect(screen.state.data).toHaveLength(1);
  });

  test.each([
    ['the connection fails', false],
    ['the connection is lost before the module has replied', true],
  ])('says so and shows all devices again if %s', async (_, connects) => {
    const { radio, scan, listedIds } = await openScan('velm-1', 'velm-2');
    radio.works.connect = connects;
    scan.handleDevicePress({ id: 'velm-2' });
    await advanceTime(500);
    if (connects) radio.disconnect('velm-2');
    expect(takeToast()).toMatch('Connection failure');
    await advanceTime(5000);
    expect([listedIds(), scan.state.connectingDeviceId]).toEqual([['velm-1', 'velm-2'], '']);
  });

  test.each([50, 20_000])('a search %i ms after a tap disconnects the module and finds it again', async ms => {
    const { radio, scan, listedIds } = await openScan('velm-1', 'velm-2');
    scan.handleDevicePress({ id: 'velm-2' });
    await advanceTime(ms);
    scan.startScan();
    await advanceTime(200);
    radio.advertise('velm-2', 'velm-2');
    expect([radio.links.size, scan.state.connectingDeviceId, listedIds()]).toEqual([0, '', ['velm-2']]);
    scan.handleDevicePress({ id: 'velm-2' });
    await advanceTime(100);
    expect([...radio.links]).toEqual(['velm-2']);
  });

  test.each([5000, 10_050, 11_000, 20_000])(
    'closing the screen after %i ms ends the search, the connection and all timers',
    async ms => {
      const { radio, scan } = await openScan('velm-1');
      await advanceTime(ms);
      scan.unmount();
      await advanceTime(100);
      expect([radio.scanning, radio.links.size, radio.listeners(), vi.getTimerCount()]).toEqual([false, 0, 0, 0]);
    },
  );
});

describe('the Bluetooth setup', () => {
  async function openSetup(macAddress: unknown = mac) {
    const mocks = await openScan('velm-1');
    const broker = mockBroker();
    await advanceTime(12_000);
    globals.dangQainFenZuId = '';
    const { screen } = await mocks.open(BluetoothSetup, { macAddress });
    const start = async (recv = 1) => {
      screen.start();
      mocks.radio.sendNotification('velm-1', `{"method":"wificfg","recv":${recv}}`);
      await advanceTime(300);
    };
    return {
      ...mocks,
      broker,
      screen,
      start,
      report: (text: string) => broker.deliver(`returnisonline${mac}`, text),
      progressMarks: () => screen.state.chengGongMsg.map(line => t(line).at(-1)).join(''),
    };
  }

  test('repeats the query while the device is offline, then fails, but accepts a late report', async () => {
    const { start, report, progressMarks, broker, screen, returnData } = await openSetup();
    await start();
    report('{"isOnLine":false}');
    await advanceTime(10_000);
    report('{isOnLine:0}');
    expect([progressMarks(), screen.state.countdown]).toEqual(['SSR', 20]);
    await advanceTime(60_000);
    expect([progressMarks(), screen.state.lianJieWanCheng]).toEqual(['SSF', true]);
    expect(broker.sentMessages).toEqual(
      Array.from({ length: 10 }, () => ({ topic: `findisonline${mac}`, text: '{}', qos: 1, retained: false })),
    );
    report('anything');
    expect([progressMarks(), returnData.mock.calls.length]).toEqual(['SSS', 1]);
  });

  test('returns to the form if the module or the back end refuses, and ignores reports before the registration', async () => {
    const { start, report, progressMarks, backEnd, screen, radio, scan } = await openSetup();
    await start(0);
    report('{"isOnLine":true}');
    expect(progressMarks()).toBe('F');
    backEnd.answers[registrationPath] = signInExpired;
    await start();
    expect([progressMarks(), screen.state.kaiShiLianJie, takeToast()]).toEqual([
      'SF',
      false,
      signInExpired.errorMsg[0],
    ]);
    backEnd.answers[registrationPath] = {};
    await start();
    report('{"isOnLine":true}');
    await advanceTime(40_000);
    expect([progressMarks(), radio.writes.length]).toEqual(['SSS', 4]);
    // After going back to the Wi-Fi form, the user can continue again, so the module stays connected.
    screen.unmount();
    await flushPromises();
    expect(radio.links.size).toBe(1);
    scan.unmount();
    await flushPromises();
    expect(radio.links.size).toBe(0);
  });

  test('after a lost registration, a tap registers the module again, even if it has disconnected', async () => {
    const { start, progressMarks, backEnd, radio } = await openSetup();
    delete backEnd.answers[registrationPath];
    await start();
    expect([progressMarks(), takeToast()]).toEqual(['SF', t('未收到答复')]);
    radio.disconnect('velm-1');
    backEnd.answers[registrationPath] = {};
    await start();
    expect(progressMarks()).toBe('SSR');
  });

  test('shows the category in the device list only twice, although each time causes another online report', async () => {
    const { start, report, returnData, progressMarks } = await openSetup();
    returnData.mockImplementation(() => void setTimeout(() => report('{"isOnLine":true}')));
    report('{"isOnLine":true}');
    await advanceTime(10_000);
    expect(returnData).toHaveBeenCalledTimes(1);
    await start();
    report('{"isOnLine":true}');
    await advanceTime(10_000);
    expect([returnData.mock.calls.length, progressMarks()]).toEqual([2, 'SSS']);
  });

  test('shows an error if the connection is lost before the module has replied', async () => {
    const { screen, radio, progressMarks } = await openSetup();
    screen.start();
    await advanceTime(100);
    expect(progressMarks()).toBe('R');
    radio.disconnect('velm-1');
    expect([progressMarks(), takeToast()]).toEqual(['F', 'Lost Bluetooth connection']);
  });

  test('shows an error if the connection was lost before the start, and stops its timers when it closes', async () => {
    const { start, progressMarks, radio, screen, registrationTexts } = await openSetup();
    radio.disconnect('velm-1');
    await start();
    expect([takeToast(), progressMarks(), registrationTexts()]).toEqual(['Lost Bluetooth connection', 'F', []]);
    screen.unmount();
    await advanceTime(2000);
    expect(vi.getTimerCount()).toBe(0);
  });

  test.each([null, '', 7, 'A/B', '#', 'A+'])(
    'subscribes to nothing and sends nothing for the invalid MAC %j',
    async invalidMac => {
      const { start, broker, radio, registrationTexts } = await openSetup(invalidMac);
      await start();
      expect([takeToast(), broker.subscribed, radio.writes.length, registrationTexts()]).toEqual([
        t('SC1000351'),
        [],
        1,
        [],
      ]);
    },
  );
});

import { describe, expect, test, vi } from 'vitest';

import { BleModuleYinXiang } from '../../../shell/links/ble';
import { emit } from '../../../shell/events';
import { globals } from '../../../shell/globals';
import { t } from '../../../shell/i18n';
import { testBroker, toasted } from '../../../testing/desk';
import { testBluetooth } from '../../../testing/radios';
import { pass, refusal, registration, testAdding } from '../../../testing/adding';
import { BluetoothRun } from './BluetoothRun';
import { Scan } from './Scan';

const mac = '0A:1B';

async function searching(...names: string[]) {
  const desk = testAdding();
  const radio = testBluetooth(BleModuleYinXiang);
  const { screen, place } = await desk.open(Scan);
  for (const name of [...names, ...names]) radio.see(name, name);
  return { ...desk, radio, scan: screen, place, shown: () => screen.state.data.map(({ id }) => id) };
}

describe('the search', () => {
  test.each([
    [['Velmorax-5c', 'Fridge'], ['Velmorax-5c']],
    [['velmorax-5c', 'my velm'], []],
    [['my velm'], []],
    [['Velmora-App-1'], []],
  ])('of %j it picks %j by itself', async (names, picked) => {
    const { radio, place } = await searching(...names);
    await pass(10_100);
    expect([[...radio.links], radio.scanning, place.opened]).toEqual([picked, false, []]);
  });

  test.each([
    [' VELMORAX-App-26 ', 'BlueYinXiangJsonControlScreen'],
    ['QZ-1', 'BlueYinXiangControlScreen'],
  ])('the speaker %s opens %s', async (id, route) => {
    const { scan, place } = await searching(id);
    scan.handleDevicePress({ id });
    expect([place.opened, scan.state.scaning]).toEqual([[[route, { lianJieMAC: id, deviceName: id }]], false]);
  });

  test.each([
    [{}, 1800, true],
    [{ discover: false }, 1500, true],
    [{ service: false }, 3500, false],
  ])('with %j the product query goes out once, after %i ms', async (works, after, listens) => {
    const { radio, scan, shown } = await searching('velm-1', 'velm-2');
    Object.assign(radio.works, works);
    scan.handleDevicePress({ id: 'velm-2' });
    await pass(100 + 20_000);
    const time = 1_700_000_000_100 + after;
    expect(radio.written).toEqual([['velm-2', `{"method":"prdt","type":"get","time":${time}}`]]);
    expect([radio.notifying.size > 0, shown()]).toEqual([listens, ['velm-2']]);
  });

  test('it hands over once, hears the module below the form, and looks only while it is in front', async () => {
    const { radio, scan, place, shown } = await searching('velm-1');
    await pass(12_000);
    for (const _ of [1, 2]) radio.say('velm-1', `{"method":"prdt","MAC":"${mac}","model":["X"]}`);
    expect(place.opened).toMatchObject([['WifiTianXieLanYaScreen', { macAddress: mac, childModel: ['X'] }]]);
    place.cover(true);
    radio.say('velm-1', '{"method":"wificfg","recv":0}');
    radio.switchTo('PoweredOff');
    radio.switchTo('PoweredOn');
    await pass();
    expect([globals.LanYaPeiDui, radio.scanning]).toEqual([0, false]);

    place.cover(false);
    emit('disconnectMvlBle');
    radio.switchTo('PoweredOff');
    radio.switchTo('PoweredOn');
    await pass();
    expect([radio.links.size, scan.state.isConnected, radio.scanning, shown()]).toEqual([0, false, true, ['velm-1']]);
  });

  test('with the radio off the user is told, and the search begins by itself once it is on', async () => {
    const desk = testAdding();
    const radio = testBluetooth(BleModuleYinXiang);
    radio.state = 'PoweredOff';
    const { screen } = await desk.open(Scan);
    expect([screen.question.state.scanTiShi, radio.scanning]).toEqual([t('请先打开蓝牙'), false]);
    radio.switchTo('PoweredOn');
    await pass();
    expect(radio.scanning).toBe(true);
  });

  test('a link that is lost on the way brings the whole list back', async () => {
    const { radio, scan, shown } = await searching('velm-1', 'velm-2');
    scan.handleDevicePress({ id: 'velm-2' });
    await pass(500);
    radio.lose('velm-2');
    await pass(5000);
    expect([shown(), scan.state.connectingDeviceId]).toEqual([['velm-1', 'velm-2'], '']);
  });

  test.each([50, 20_000])('a search %i ms after a tap ends the link, and finds the module again', async ms => {
    const { radio, scan, shown } = await searching('velm-1', 'velm-2');
    scan.handleDevicePress({ id: 'velm-2' });
    await pass(ms);
    scan.startScan();
    await pass(200);
    radio.see('velm-2', 'velm-2');
    expect([radio.links.size, scan.state.connectingDeviceId, shown()]).toEqual([0, '', ['velm-2']]);
    scan.handleDevicePress({ id: 'velm-2' });
    await pass(100);
    expect([...radio.links]).toEqual(['velm-2']);
  });

  test.each([5000, 10_050, 11_000, 20_000])('leaving after %i ms leaves nothing behind', async ms => {
    const { radio, scan } = await searching('velm-1');
    await pass(ms);
    scan.end();
    await pass(100);
    expect([radio.scanning, radio.links.size, radio.listeners(), vi.getTimerCount()]).toEqual([false, 0, 0, 0]);
  });
});

describe('the run', () => {
  async function running(macAddress: unknown = mac) {
    const desk = await searching('velm-1');
    const broker = testBroker();
    await pass(12_000);
    globals.dangQainFenZuId = '';
    const { screen } = await desk.open(BluetoothRun, { macAddress });
    const start = async (recv = 1) => {
      screen.start();
      desk.radio.say('velm-1', `{"method":"wificfg","recv":${recv}}`);
      await pass(300);
    };
    return {
      ...desk,
      broker,
      screen,
      start,
      report: (text: string) => broker.say(`returnisonline${mac}`, text),
      marks: () => screen.state.chengGongMsg.map(line => t(line).at(-1)).join(''),
    };
  }

  test('"offline" is no report: it asks again until the time is up, and a late report still counts', async () => {
    const { start, report, marks, broker, screen, returnData } = await running();
    await start();
    report('{"isOnLine":false}');
    await pass(10_000);
    report('{isOnLine:0}');
    expect([marks(), screen.state.countdown]).toEqual(['SSR', 20]);
    await pass(60_000);
    expect([marks(), screen.state.lianJieWanCheng]).toEqual(['SSF', true]);
    expect(broker.sent).toEqual(
      Array.from({ length: 10 }, () => ({ topic: `findisonline${mac}`, text: '{}', qos: 1, retained: false })),
    );
    report('anything');
    expect([marks(), returnData.mock.calls.length]).toEqual(['SSS', 1]);
  });

  test('refusals of module and back end lead back to the form, and an early report changes nothing', async () => {
    const { start, report, marks, backEnd, screen, radio, scan } = await running();
    await start(0);
    report('{"isOnLine":true}');
    expect(marks()).toBe('F');
    backEnd.answers[registration] = refusal;
    await start();
    expect([marks(), screen.state.kaiShiLianJie, toasted()]).toEqual(['SF', false, refusal.errorMsg[0]]);
    backEnd.answers[registration] = {};
    await start();
    report('{"isOnLine":true}');
    await pass(40_000);
    expect([marks(), radio.written.length]).toEqual(['SSS', 4]);
    // Whoever goes back to the form may go on from there once more.
    screen.end();
    await pass();
    expect(radio.links.size).toBe(1);
    scan.end();
    await pass();
    expect(radio.links.size).toBe(0);
  });

  test('a module that the account already has answers each reload of the list, and is handed back twice', async () => {
    const { start, report, returnData, marks } = await running();
    returnData.mockImplementation(() => void setTimeout(() => report('{"isOnLine":true}')));
    report('{"isOnLine":true}');
    await pass(10_000);
    expect(returnData).toHaveBeenCalledTimes(1);
    await start();
    report('{"isOnLine":true}');
    await pass(10_000);
    expect([returnData.mock.calls.length, marks()]).toEqual([2, 'SSS']);
  });

  test('a link that is lost before the module has answered is told', async () => {
    const { screen, radio, marks } = await running();
    screen.start();
    await pass(100);
    expect(marks()).toBe('R');
    radio.lose('velm-1');
    expect([marks(), toasted()]).toEqual(['F', 'Lost Bluetooth connection']);
  });

  test('a lost link is told, and the poll ends with the screen', async () => {
    const { start, marks, radio, screen, registered } = await running();
    radio.lose('velm-1');
    await start();
    expect([toasted(), marks(), registered()]).toEqual(['Lost Bluetooth connection', 'F', []]);
    screen.end();
    await pass(2000);
    expect(vi.getTimerCount()).toBe(0);
  });

  test.each([null, '', 7, 'A/B', '#', 'A+'])('the MAC %j goes nowhere', async odd => {
    const { start, broker, radio, registered } = await running(odd);
    await start();
    expect([toasted(), broker.subscribed, radio.written.length, registered()]).toEqual([t('SC1000351'), [], 1, []]);
  });
});

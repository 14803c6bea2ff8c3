import { autorun } from 'mobx';
import { describe, expect, test, vi } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { addListener, emit } from '../../../shell/events';
import { setLanguage } from '../../../shell/i18n';
import { mqttInit } from '../../../shell/links/mqtt';
import { takeBrokerCalls, openDevicePage } from '../../../testing/mocks';
import {
  big,
  takeGroupCommands,
  mocks,
  fahrenheit,
  list,
  openMaster,
  advanceTime,
  request,
  row,
  sendSlaves,
  setUpMasterTests,
  takeToastAtTop,
} from '../../../testing/master';
import { mac, withoutTime } from '../../../testing/supply';
import { SlaveList } from './SlaveList';

setUpMasterTests();

const shownIds = ({ roster }: SlaveList) => roster.state.shownSlaves.map(({ id }) => id);

describe('the cards', () => {
  test.each<[unknown[], string]>([
    [row(3), 'Slave 003|CV|25.30|℃|12.50|1.500|18.00|12.00|2.000|24.00|--|01:15|1.50|30.00'],
    [row(3, big), '|12.50|15.00|18.0|12.00|20.00|'],
    [row(3, { ...big, 5: 0, 16: 500 }), '|000.0|05.00|'],
    [row(3, { ...fahrenheit, 12: 802 }), '|℉|12.50|1.500|18.00|12.00|2.000|24.00|80.20|'],
    [[7, 0, 0], 'Slave 007||--.--||--.--|--.--|--.--|--.--|--.--|--.--|--.--|--:--|--.--|--.--'],
    [[9], 'Slave 009||--.--||'],
    [[4, 0, 1], 'Slave 004|CV|0.00|℃|00.00|0.000|00.00|'],
    [row(3, { 6: 13 }), '|BAF|'],
    [row(3, { 6: 15, 8: 3 }), '|MPPT|'],
    [row(3, { 8: 7 }), '003|--|'],
    [row(3, { 15: -5 }), '|00:00|'],
    [row(3, { 15: 59.9 }), '|00:59|'],
    [row(3, { 15: 6000 }), '|100:00|'],
    [row(3, { 3: '1250', 4: 'x', 5: null, 11: {}, 15: 'x' }), '|--|℃|12.50|--|--|12.00|2.000|24.00|--|00:00|'],
  ])('%j reads %s', (given, texts) => {
    const [slave] = openMaster('no row', given).roster.state.shownSlaves;
    const { name, tag, tIn, tempUnit, outV, outI, outP } = slave!.summary.get();
    expect([name, tag, tIn, tempUnit, outV, outI, outP, ...slave!.details.get()].join('|')).toContain(texts);
  });

  test('a list redraws only the cards whose texts changed, also where an address stands twice', () => {
    const screen = openMaster(row(1), row(2), row(2), [], []);
    const redrawn: string[] = [];
    const stops = screen.roster.state.shownSlaves.map(slave =>
      autorun(() => slave.summary.get() && redrawn.push(slave.key)),
    );
    stops.push(autorun(() => screen.roster.state.shownSlaves && screen.roster.state.counts && redrawn.push('list')));
    expect(new Set(redrawn.splice(0)).size).toBe(6);
    sendSlaves(row(1, { 15: 76 }), row(2), row(2, { 3: 1251 }), [], []);
    expect(redrawn).toEqual([screen.roster.state.shownSlaves[2]!.key]);
    stops.forEach(stop => stop());
  });

  test('counts, filters and search; a card that leaves the shown list folds and drops its question', () => {
    const screen = openMaster([5], row(1), row(12, { 2: 2 }), row(21, { 6: 2 }));
    const { roster } = screen;
    expect(roster.state.counts).toEqual({ all: 4, online: 3, alarm: 2 });
    const tripped = roster.state.shownSlaves[3]!;
    tripped.toggleCollapse();
    roster.state.slaveToClear = tripped;
    roster.toggleFilter('alarm');
    expect(shownIds(screen)).toEqual([21, 5]);
    roster.toggleFilter('online');
    expect(shownIds(screen)).toEqual([1, 12, 21]);
    expect([tripped.state.collapsed, roster.state.slaveToClear]).toEqual([false, tripped]);
    roster.toggleFilter('online');
    roster.search('SLAVE 00');
    expect(shownIds(screen)).toEqual([5, 1]);
    expect([tripped.state.collapsed, roster.state.slaveToClear]).toEqual([true, undefined]);

    mocks.broker.deliver(`PROWT${mac}`, '{"method":"devlist"}');
    mocks.broker.deliver(`PROWT${mac}`, '{"method":"pw_return","param":[]}');
    expect(shownIds(screen)).toEqual([5, 1]);
    sendSlaves();
    expect(shownIds(screen)).toEqual([]);
  });

  test('the power button and the alarm tag', () => {
    const screen = openMaster(row(1), row(2, { 7: 0 }), row(3, { 2: 0 }), row(4, { 7: 5 }), row(5, { 7: 2 }));
    screen.roster.state.shownSlaves.forEach(slave => screen.toggleDevice(slave));
    screen.roster.state.slaveToClear = screen.roster.state.shownSlaves[1];
    screen.qingChuBaoJingMa();
    screen.qingChuBaoJingMa();
    expect(takeGroupCommands()).toEqual([
      'listsw [1,0]',
      'listsw [2,1]',
      'listsw [3,1]',
      'listsw [4,5]',
      'listclear [2,1]',
    ]);
    expect(takeToastAtTop()).toBe('Cannot operate when powered off');
  });

  test('a quick second tap means the opposite of the first, whatever older lists say; a lost one goes back', async () => {
    const screen = openMaster(row(1), row(2));
    await advanceTime(500);
    takeGroupCommands();
    const isOn = () => screen.roster.state.shownSlaves[0]?.summary.get().outputOn;
    const toggle = () => {
      screen.toggleDevice(screen.roster.state.shownSlaves[0]!);
      sendSlaves(row(1), row(2));
      return [isOn(), ...takeGroupCommands()];
    };
    expect([toggle(), toggle(), toggle()]).toEqual([
      [false, 'listsw [1,0]'],
      [true, 'listsw [1,1]'],
      [false, 'listsw [1,0]'],
    ]);
    await advanceTime(3500);
    expect([isOn(), takeGroupCommands().includes('devlist [0]')]).toEqual([true, true]);
    toggle();
    toggle();
    sendSlaves(row(1, { 6: 2, 7: 0 }), row(2));
    expect(isOn()).toBe(false);
    sendSlaves(row(1), row(2));
    mocks.broker.isUp = false;
    screen.toggleDevice(screen.roster.state.shownSlaves[0]!);
    expect(isOn()).toBe(true);
  });
});

describe('the line', () => {
  const setUp = [request, '+PROWT 0', '+returnport 1', `findport 1 {"method":"find", mac:"${mac}","add":255}`];
  const heartbeat = '{"method":"AutoRsp","param":1,"add":255,"time":T}';
  const returnPort = () => mocks.broker.deliver(`returnport${mac}`, '{IP:"10:0:0:50",PORT:5000}');
  const toggle = (screen: SlaveList) => screen.toggleDevice(screen.roster.state.shownSlaves[0]!);
  async function connectBluetooth() {
    mocks.radio.advertise('near', 'velmorax-7b');
    await advanceTime(600);
  }

  test('it opens in its order, also after an outage, and again when a page above has closed', async () => {
    mocks.broker.isUp = mocks.broker.isReachable = false;
    openDevicePage(SlaveList, { macAddress: mac });
    await advanceTime(2000);
    mocks.broker.isReachable = true;
    mqttInit();
    await advanceTime(500);
    expect(takeBrokerCalls(mac)).toEqual([...setUp, request]);
    emit('refChuMoPingLieBiao');
    await advanceTime(500);
    expect(takeBrokerCalls(mac)).toEqual([...setUp, request]);
    expect(alerts).toHaveLength(0);
  });

  test('from the LAN to Bluetooth to the broker, asking once at each fall; nothing is left in the end', async () => {
    const screen = openMaster(row(1));
    await advanceTime(500);
    expect(takeBrokerCalls(mac)[0]).toMatch(/^appport 1 \{"IP": \[10,0,0,7\], "PORT": 5\d{4},"add":255\}$/);
    returnPort();
    expect(mocks.network.sent.map(([to, text]) => [to, withoutTime(text)])).toEqual([['10.0.0.50:5000', heartbeat]]);
    mocks.network.deliver(list(row(2)));
    sendSlaves(row(9));
    toggle(screen);
    expect(mocks.network.sent.at(-1)![1]).toBe('{"method":"listsw","param":[2,0]}');
    mocks.network.deliver(list(row(2, { 7: 0 })));
    await advanceTime(15_000);
    expect(takeBrokerCalls(mac)).toEqual([request]);

    await advanceTime(4500);
    await connectBluetooth();
    mocks.radio.sendNotification('near', list(row(3)));
    toggle(screen);
    expect(mocks.radio.writes.map(([, text]) => text)).toEqual([
      '{"method":"AutoRsp","add":255,"param":1}',
      '{"method":"listsw","param":[3,0]}',
    ]);
    mocks.radio.sendNotification('near', list(row(3, { 7: 0 })));
    mocks.radio.disconnect('near');
    sendSlaves(row(4));
    toggle(screen);
    expect(takeGroupCommands()).toEqual(['devlist [0]', 'listsw [4,0]']);
    sendSlaves(row(4, { 7: 0 }));

    await advanceTime(5000);
    await connectBluetooth();
    const reloads = vi.fn();
    const listening = addListener('refSheBeiFenLei', reloads);
    screen.unmount();
    listening.remove();
    await advanceTime(0);
    expect([mocks.radio.scanning, mocks.radio.links.size, mocks.network.sockets.size, vi.getTimerCount()]).toEqual([
      false,
      0,
      0,
      0,
    ]);
    expect([reloads.mock.calls.length, takeGroupCommands(), alerts.length]).toEqual([1, [], 0]);
  });

  test('after a list over Bluetooth the broker counts again', async () => {
    const screen = openMaster();
    await advanceTime(500);
    returnPort();
    mocks.network.deliver(list(row(1)));
    await connectBluetooth();
    sendSlaves(row(2));
    expect(shownIds(screen)).toEqual([1]);
    mocks.radio.sendNotification('near', list(row(3)));
    sendSlaves(row(4));
    expect(shownIds(screen)).toEqual([4]);
  });

  test("a list on the LAN has its heartbeat again after a slave's screen, though it went over Bluetooth meanwhile", async () => {
    const screen = openMaster();
    await advanceTime(500);
    returnPort();
    mocks.network.deliver(list(row(7)));
    screen.openSlave(7);
    await connectBluetooth();
    await advanceTime(5000);
    takeBrokerCalls(mac);
    mocks.radio.disconnect('near', null);
    expect(takeBrokerCalls(mac)).toEqual([]);
    emit('refChuMoPingLieBiao');
    await advanceTime(0);
    mocks.network.deliver(list(row(7)));
    mocks.network.sent.length = 0;
    await advanceTime(5000);
    expect(mocks.network.sent.map(([, text]) => withoutTime(text))).toEqual([heartbeat]);
  });

  test('the doors', () => {
    const screen = openMaster([5], row(12, { ...big, 2: 2 }));
    for (const tab of ['dataGroups', 'batch', 'programs'] as const) {
      screen.setActiveTab(tab);
      expect(takeToastAtTop()).toBe('No online slaves');
    }
    screen.openSlave(0);
    expect([screen.navigation.openedRoutes, screen.batch.state.visible]).toEqual([[], false]);
    sendSlaves([5], row(7, big), row(8));
    screen.setActiveTab('programs');
    screen.openSlave(7);
    screen.gengDuoCaoZuo();
    expect(screen.navigation.openedRoutes.map(([, params]) => params)).toMatchObject([
      { macAddress: mac, fixNumber: 100, connType: 1, bleName: 'velmorax-7b' },
      { shebeiValue: { macAddress: mac, deviceAddress: 7 }, addr: 7, title: 'Address 007', fromQunKong: true },
      { sheBeiBusinessId: 'b1', title: 'Device', chanPinLeiXing: 'ChuMoPing', addValue: 255, connType: 1 },
    ]);
  });
});

describe('the dialogs', () => {
  const invalid = 'Please enter a valid slave address';
  const exists = 'Slave address already exists, please enter another address';

  test.each([
    ['add', ' 12 ', 'listadd [12]'],
    ['add', '12abc', 'listadd [12]'],
    ['add', '0', 'listadd [0]'],
    ['add', '300', 'listadd [300]'],
    ['add', 'abc', invalid],
    ['add', '9'.repeat(25), invalid],
    ['add', '005', exists],
    ['add', '  ', 'stays'],
    ['edit', '9', 'listmodify [7,9]'],
    ['edit', '7', exists],
    ['edit', '248', 'stays'],
    ['edit', '', 'stays'],
  ])('%s "%s": %s', (dialog, text, outcome) => {
    const { addPanel, actionPanel } = openMaster([5], row(7));
    if (dialog === 'add') {
      addPanel.openPanel();
      addPanel.state.address = text;
      addPanel.confirm();
    } else {
      actionPanel.openPanel(7);
      actionPanel.switchMode('edit');
      actionPanel.state.address = text;
      actionPanel.onConfirmEdit();
    }
    const isOpen = addPanel.state.visible || actionPanel.state.mode !== undefined;
    const outcomes = [...takeGroupCommands(), takeToastAtTop(), isOpen && 'stays'].filter(Boolean);
    expect(outcomes).toEqual([outcome]);
  });

  test("the home card sends the slave's own address, not an abandoned one; removal asks first", () => {
    const { actionPanel } = openMaster(row(7));
    actionPanel.openPanel(7);
    actionPanel.switchMode('edit');
    actionPanel.state.address = '9';
    actionPanel.switchMode('select');
    actionPanel.onHomeData();
    actionPanel.openPanel(7);
    expect(actionPanel.deleteQuestion).toBe('Confirm to delete address 7 Slave?');
    setLanguage('zh');
    expect(actionPanel.deleteQuestion).toBe('确定要删除地址为 7 的 从机吗？');
    actionPanel.onConfirmDelete();
    actionPanel.openPanel(0);
    expect(actionPanel.deleteQuestion).toBe('确定要删除 从机 吗？');
    actionPanel.onHomeData();
    expect(takeGroupCommands()).toEqual(['listhome [7]', 'listdel [7]']);
  });
});

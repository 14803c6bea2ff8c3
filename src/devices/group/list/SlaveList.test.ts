import { autorun } from 'mobx';
import { describe, expect, test, vi } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { addListener, emit } from '../../../shell/events';
import { speak } from '../../../shell/i18n';
import { mqttInit } from '../../../shell/links/mqtt';
import { brokerSteps, openDevicePage } from '../../../testing/desk';
import {
  big,
  commands,
  desk,
  fahrenheit,
  list,
  master,
  pass,
  request,
  row,
  say,
  testMaster,
  toastAtTop,
} from '../../../testing/master';
import { mac, timeless } from '../../../testing/supply';
import { SlaveList } from './SlaveList';

testMaster();

const shownIds = ({ roster }: SlaveList) => roster.state.shown.map(({ id }) => id);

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
    const [slave] = master('no row', given).roster.state.shown;
    const { name, tag, tIn, tempUnit, outV, outI, outP } = slave!.face.get();
    expect([name, tag, tIn, tempUnit, outV, outI, outP, ...slave!.folded.get()].join('|')).toContain(texts);
  });

  test('a list redraws only the cards whose texts changed, also where an address stands twice', () => {
    const screen = master(row(1), row(2), row(2), [], []);
    const drawn: string[] = [];
    const stops = screen.roster.state.shown.map(slave => autorun(() => slave.face.get() && drawn.push(slave.key)));
    stops.push(autorun(() => screen.roster.state.shown && screen.roster.state.counts && drawn.push('list')));
    expect(new Set(drawn.splice(0)).size).toBe(6);
    say(row(1, { 15: 76 }), row(2), row(2, { 3: 1251 }), [], []);
    expect(drawn).toEqual([screen.roster.state.shown[2]!.key]);
    stops.forEach(stop => stop());
  });

  test('counts, filters and search; a card that leaves the shown list folds and drops its question', () => {
    const screen = master([5], row(1), row(12, { 2: 2 }), row(21, { 6: 2 }));
    const { roster } = screen;
    expect(roster.state.counts).toEqual({ all: 4, online: 3, alarm: 2 });
    const tripped = roster.state.shown[3]!;
    tripped.toggleCollapse();
    roster.state.clearing = tripped;
    roster.toggleFilter('alarm');
    expect(shownIds(screen)).toEqual([21, 5]);
    roster.toggleFilter('online');
    expect(shownIds(screen)).toEqual([1, 12, 21]);
    expect([tripped.state.collapsed, roster.state.clearing]).toEqual([false, tripped]);
    roster.toggleFilter('online');
    roster.search('SLAVE 00');
    expect(shownIds(screen)).toEqual([5, 1]);
    expect([tripped.state.collapsed, roster.state.clearing]).toEqual([true, undefined]);

    desk.broker.say(`PROWT${mac}`, '{"method":"devlist"}');
    desk.broker.say(`PROWT${mac}`, '{"method":"pw_return","param":[]}');
    expect(shownIds(screen)).toEqual([5, 1]);
    say();
    expect(shownIds(screen)).toEqual([]);
  });

  test('the power button and the alarm tag', () => {
    const screen = master(row(1), row(2, { 7: 0 }), row(3, { 2: 0 }), row(4, { 7: 5 }), row(5, { 7: 2 }));
    screen.roster.state.shown.forEach(slave => screen.toggleDevice(slave));
    screen.roster.state.clearing = screen.roster.state.shown[1];
    screen.qingChuBaoJingMa();
    screen.qingChuBaoJingMa();
    expect(commands()).toEqual(['listsw [1,0]', 'listsw [2,1]', 'listsw [3,1]', 'listsw [4,5]', 'listclear [2,1]']);
    expect(toastAtTop()).toBe('Cannot operate when powered off');
  });

  test('a quick second tap means the opposite of the first, whatever older lists say; a lost one goes back', async () => {
    const screen = master(row(1), row(2));
    await pass(500);
    commands();
    const isOn = () => screen.roster.state.shown[0]?.face.get().outputOn;
    const toggle = () => {
      screen.toggleDevice(screen.roster.state.shown[0]!);
      say(row(1), row(2));
      return [isOn(), ...commands()];
    };
    expect([toggle(), toggle(), toggle()]).toEqual([
      [false, 'listsw [1,0]'],
      [true, 'listsw [1,1]'],
      [false, 'listsw [1,0]'],
    ]);
    await pass(3500);
    expect([isOn(), commands().includes('devlist [0]')]).toEqual([true, true]);
    toggle();
    toggle();
    say(row(1, { 6: 2, 7: 0 }), row(2));
    expect(isOn()).toBe(false);
    say(row(1), row(2));
    desk.broker.up = false;
    screen.toggleDevice(screen.roster.state.shown[0]!);
    expect(isOn()).toBe(true);
  });
});

describe('the line', () => {
  const setUp = [request, '+PROWT 0', '+returnport 1', `findport 1 {"method":"find", mac:"${mac}","add":255}`];
  const heartbeat = '{"method":"AutoRsp","param":1,"add":255,"time":T}';
  const returnPort = () => desk.broker.say(`returnport${mac}`, '{IP:"10:0:0:50",PORT:5000}');
  const toggle = (screen: SlaveList) => screen.toggleDevice(screen.roster.state.shown[0]!);
  async function overBluetooth() {
    desk.radio.see('near', 'velmorax-7b');
    await pass(600);
  }

  test('it opens in its order, also after an outage, and again when a page above has closed', async () => {
    desk.broker.up = desk.broker.reachable = false;
    openDevicePage(SlaveList, { macAddress: mac });
    await pass(2000);
    desk.broker.reachable = true;
    mqttInit();
    await pass(500);
    expect(brokerSteps(mac)).toEqual([...setUp, request]);
    emit('refChuMoPingLieBiao');
    await pass(500);
    expect(brokerSteps(mac)).toEqual([...setUp, request]);
    expect(alerts).toHaveLength(0);
  });

  test('from the LAN to Bluetooth to the broker, asking once at each fall; nothing is left in the end', async () => {
    const screen = master(row(1));
    await pass(500);
    expect(brokerSteps(mac)[0]).toMatch(/^appport 1 \{"IP": \[10,0,0,7\], "PORT": 5\d{4},"add":255\}$/);
    returnPort();
    expect(desk.network.sent.map(([to, text]) => [to, timeless(text)])).toEqual([['10.0.0.50:5000', heartbeat]]);
    desk.network.say(list(row(2)));
    say(row(9));
    toggle(screen);
    expect(desk.network.sent.at(-1)![1]).toBe('{"method":"listsw","param":[2,0]}');
    desk.network.say(list(row(2, { 7: 0 })));
    await pass(15_000);
    expect(brokerSteps(mac)).toEqual([request]);

    await pass(4500);
    await overBluetooth();
    desk.radio.say('near', list(row(3)));
    toggle(screen);
    expect(desk.radio.written.map(([, text]) => text)).toEqual([
      '{"method":"AutoRsp","add":255,"param":1}',
      '{"method":"listsw","param":[3,0]}',
    ]);
    desk.radio.say('near', list(row(3, { 7: 0 })));
    desk.radio.lose('near');
    say(row(4));
    toggle(screen);
    expect(commands()).toEqual(['devlist [0]', 'listsw [4,0]']);
    say(row(4, { 7: 0 }));

    await pass(5000);
    await overBluetooth();
    const reloads = vi.fn();
    const listening = addListener('refSheBeiFenLei', reloads);
    screen.end();
    listening.remove();
    await pass(0);
    expect([desk.radio.scanning, desk.radio.links.size, desk.network.sockets.size, vi.getTimerCount()]).toEqual([
      false,
      0,
      0,
      0,
    ]);
    expect([reloads.mock.calls.length, commands(), alerts.length]).toEqual([1, [], 0]);
  });

  test('after a list over Bluetooth the broker counts again', async () => {
    const screen = master();
    await pass(500);
    returnPort();
    desk.network.say(list(row(1)));
    await overBluetooth();
    say(row(2));
    expect(shownIds(screen)).toEqual([1]);
    desk.radio.say('near', list(row(3)));
    say(row(4));
    expect(shownIds(screen)).toEqual([4]);
  });

  test("a list on the LAN has its heartbeat again after a slave's screen, though it went over Bluetooth meanwhile", async () => {
    const screen = master();
    await pass(500);
    returnPort();
    desk.network.say(list(row(7)));
    screen.openSlave(7);
    await overBluetooth();
    await pass(5000);
    brokerSteps(mac);
    desk.radio.lose('near', null);
    expect(brokerSteps(mac)).toEqual([]);
    emit('refChuMoPingLieBiao');
    await pass(0);
    desk.network.say(list(row(7)));
    desk.network.sent.length = 0;
    await pass(5000);
    expect(desk.network.sent.map(([, text]) => timeless(text))).toEqual([heartbeat]);
  });

  test('the doors', () => {
    const screen = master([5], row(12, { ...big, 2: 2 }));
    for (const tab of ['dataGroups', 'batch', 'programs'] as const) {
      screen.setActiveTab(tab);
      expect(toastAtTop()).toBe('No online slaves');
    }
    screen.openSlave(0);
    expect([screen.place.opened, screen.batch.state.visible]).toEqual([[], false]);
    say([5], row(7, big), row(8));
    screen.setActiveTab('programs');
    screen.openSlave(7);
    screen.gengDuoCaoZuo();
    expect(screen.place.opened.map(([, params]) => params)).toMatchObject([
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
    const { adding, actions } = master([5], row(7));
    if (dialog === 'add') {
      adding.openPanel();
      adding.state.address = text;
      adding.confirm();
    } else {
      actions.openPanel(7);
      actions.switchMode('edit');
      actions.state.address = text;
      actions.onConfirmEdit();
    }
    const isOpen = adding.state.visible || actions.state.mode !== undefined;
    const happened = [...commands(), toastAtTop(), isOpen && 'stays'].filter(Boolean);
    expect(happened).toEqual([outcome]);
  });

  test("the home card sends the slave's own address, not an abandoned one; removal asks first", () => {
    const { actions } = master(row(7));
    actions.openPanel(7);
    actions.switchMode('edit');
    actions.state.address = '9';
    actions.switchMode('select');
    actions.onHomeData();
    actions.openPanel(7);
    expect(actions.deleteQuestion).toBe('Confirm to delete address 7 Slave?');
    speak('zh');
    expect(actions.deleteQuestion).toBe('确定要删除地址为 7 的 从机吗？');
    actions.onConfirmDelete();
    actions.openPanel(0);
    expect(actions.deleteQuestion).toBe('确定要删除 从机 吗？');
    actions.onHomeData();
    expect(commands()).toEqual(['listhome [7]', 'listdel [7]']);
  });
});

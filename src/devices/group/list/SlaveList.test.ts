import { autorun } from 'mobx';
import { describe, expect, test, vi } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { addListener, emit } from '../../../shell/events';
import { setLanguage } from '../../../shell/i18n';
import { LanLink, transports } from '../../../shell/links/LanLink';
import { mqttInit } from '../../../shell/links/mqtt';
import { takeBrokerCalls, openDeviceScreen, discardBrokerCalls } from '../../../testing/mocks';
import {
  bigModel,
  takeGroupCommands,
  mocks,
  inFahrenheit,
  slaveListText,
  openMaster,
  listQuery,
  slaveRow,
  sendSlaves,
  setUpMasterTests,
  takeToastAtTop,
} from '../../../testing/master';
import { mac, replaceTime } from '../../../testing/supply';
import { advanceTime, flushPromises } from '../../../testing/time';
import { SlaveList } from './SlaveList';

setUpMasterTests();

const getShownIds = ({ slaves }: SlaveList) => slaves.state.shownSlaves.map(({ id }) => id);

describe('the cards', () => {
  test.each<[unknown[], string]>([
    [slaveRow(3), 'Slave 003|CV|25.30|℃|12.50|1.500|18.00|12.00|2.000|24.00|--|01:15|1.50|30.00'],
    [slaveRow(3, bigModel), '|12.50|15.00|18.0|12.00|20.00|'],
    [slaveRow(3, { ...bigModel, power: 0, setVoltage: 500 }), '|000.0|05.00|'],
    [slaveRow(3, { ...inFahrenheit, probeTemperature: 802 }), '|℉|12.50|1.500|18.00|12.00|2.000|24.00|80.20|'],
    [[7, 0, 0], 'Slave 007||--.--||--.--|--.--|--.--|--.--|--.--|--.--|--.--|--:--|--.--|--.--'],
    [[9], 'Slave 009||--.--||'],
    [[4, 0, 1], 'Slave 004|CV|0.00|℃|00.00|0.000|00.00|'],
    [slaveRow(3, { alarm: 13 }), '|BAF|'],
    [slaveRow(3, { alarm: 15, mode: 3 }), '|MPPT|'],
    [slaveRow(3, { mode: 7 }), '003|--|'],
    [slaveRow(3, { runTime: -5 }), '|00:00|'],
    [slaveRow(3, { runTime: 59.9 }), '|00:59|'],
    [slaveRow(3, { runTime: 6000 }), '|100:00|'],
    [
      slaveRow(3, { voltage: '1250', current: 'x', power: null, temperature: {}, runTime: 'x' }),
      '|--|℃|12.50|--|--|12.00|2.000|24.00|--|00:00|',
    ],
  ])('shows the row %j as %s', (given, texts) => {
    const [slave] = openMaster('no row', given).slaves.state.shownSlaves;
    const { name, tag, tIn, tempUnit, outV, outI, outP } = slave!.summary.get();
    expect([name, tag, tIn, tempUnit, outV, outI, outP, ...slave!.details.get()].join('|')).toContain(texts);
  });

  test('redraws only the cards whose texts have changed, even if an address is listed twice', () => {
    const screen = openMaster(slaveRow(1), slaveRow(2), slaveRow(2), [], []);
    const redrawn: string[] = [];
    const stops = screen.slaves.state.shownSlaves.map(slave =>
      autorun(() => slave.summary.get() && redrawn.push(slave.key)),
    );
    stops.push(autorun(() => screen.slaves.state.shownSlaves && screen.slaves.state.counts && redrawn.push('list')));
    expect(new Set(redrawn.splice(0)).size).toBe(6);
    sendSlaves(slaveRow(1, { runTime: 76 }), slaveRow(2), slaveRow(2, { voltage: 1251 }), [], []);
    expect(redrawn).toEqual([screen.slaves.state.shownSlaves[2]!.key]);
    stops.forEach(stop => stop());
  });

  test('counts, filters and searches slaves, and collapses a card and closes its dialog when a search hides the card', () => {
    const screen = openMaster([5], slaveRow(1), slaveRow(12, { onlineState: 2 }), slaveRow(21, { alarm: 2 }));
    const { slaves } = screen;
    expect(slaves.state.counts).toEqual({ all: 4, online: 3, alarm: 2 });
    const tripped = slaves.state.shownSlaves[3]!;
    tripped.toggleCollapse();
    slaves.state.slaveToClear = tripped;
    slaves.toggleFilter('alarm');
    expect(getShownIds(screen)).toEqual([21, 5]);
    slaves.toggleFilter('online');
    expect(getShownIds(screen)).toEqual([1, 12, 21]);
    expect([tripped.state.collapsed, slaves.state.slaveToClear]).toEqual([false, tripped]);
    slaves.toggleFilter('online');
    slaves.search('SLAVE 00 ');
    expect(getShownIds(screen)).toEqual([5, 1]);
    expect([tripped.state.collapsed, slaves.state.slaveToClear]).toEqual([true, undefined]);

    mocks.broker.deliver(`PROWT${mac}`, '{"method":"devlist"}');
    mocks.broker.deliver(`PROWT${mac}`, '{"method":"pw_return","param":[]}');
    expect(getShownIds(screen)).toEqual([5, 1]);
    sendSlaves();
    expect(getShownIds(screen)).toEqual([]);
  });

  test('switches the output unless the supply itself is off, and clears an alarm once', () => {
    const screen = openMaster(
      slaveRow(1),
      slaveRow(2, { output: 0 }),
      slaveRow(3, { onlineState: 0 }),
      slaveRow(4, { output: 5 }),
      slaveRow(5, { output: 2 }),
    );
    screen.slaves.state.shownSlaves.forEach(slave => screen.toggleDevice(slave));
    screen.slaves.state.slaveToClear = screen.slaves.state.shownSlaves[1];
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

  test('switches back with a quick second tap despite older reports, and rolls back a tap that is not confirmed', async () => {
    const screen = openMaster(slaveRow(1), slaveRow(2));
    await advanceTime(500);
    discardBrokerCalls();
    const isOn = () => screen.slaves.state.shownSlaves[0]?.summary.get().outputOn;
    const toggle = () => {
      screen.toggleDevice(screen.slaves.state.shownSlaves[0]!);
      sendSlaves(slaveRow(1), slaveRow(2));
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
    sendSlaves(slaveRow(1, { alarm: 2, output: 0 }), slaveRow(2));
    expect(isOn()).toBe(false);
    sendSlaves(slaveRow(1), slaveRow(2));
    mocks.broker.isConnected = false;
    screen.toggleDevice(screen.slaves.state.shownSlaves[0]!);
    expect(isOn()).toBe(true);
  });
});

describe('the connection', () => {
  const firstMessages = [
    listQuery,
    '+PROWT 0',
    '+returnport 1',
    '+returnisonline 0',
    `findport 1 {"method":"find", mac:"${mac}","add":255}`,
  ];
  const keepAlive = '{"method":"AutoRsp","param":1,"add":255,"time":T}';
  const returnPort = () => mocks.broker.deliver(`returnport${mac}`, '{IP:"10:0:0:50",PORT:5000}');
  const toggle = (screen: SlaveList) => screen.toggleDevice(screen.slaves.state.shownSlaves[0]!);
  async function connectBluetooth() {
    mocks.radio.advertise('near', 'velmorax-7b');
    await advanceTime(600);
  }

  test('subscribes and queries in the right order, also after a reconnect and when a subpage has closed', async () => {
    Object.assign(mocks.broker, { isConnected: false, isReachable: false });
    openDeviceScreen(SlaveList, { macAddress: mac });
    await advanceTime(2000);
    mocks.broker.isReachable = true;
    mqttInit();
    await advanceTime(500);
    expect(takeBrokerCalls(mac)).toEqual([...firstMessages, listQuery]);
    emit('refChuMoPingLieBiao');
    await advanceTime(500);
    expect(takeBrokerCalls(mac)).toEqual([...firstMessages, listQuery]);
    expect(alerts).toHaveLength(0);
  });

  test('uses the LAN, Bluetooth or the broker, queries the list after each fallback to the broker, and cleans up at the end', async () => {
    const screen = openMaster(slaveRow(1));
    await advanceTime(500);
    expect(takeBrokerCalls(mac)[0]).toMatch(/^appport 1 \{"IP": \[10,0,0,7\], "PORT": 5\d{4},"add":255\}$/);
    returnPort();
    expect(mocks.network.sent.map(([to, text]) => [to, replaceTime(text)])).toEqual([['10.0.0.50:5000', keepAlive]]);
    mocks.network.deliver(slaveListText(slaveRow(2)));
    sendSlaves(slaveRow(9));
    toggle(screen);
    expect(mocks.network.sent.at(-1)![1]).toBe('{"method":"listsw","param":[2,0]}');
    mocks.network.deliver(slaveListText(slaveRow(2, { output: 0 })));
    await advanceTime(15_000);
    expect(takeBrokerCalls(mac)).toEqual([listQuery]);

    await advanceTime(4500);
    await connectBluetooth();
    mocks.radio.sendNotification('near', slaveListText(slaveRow(3)));
    toggle(screen);
    expect(mocks.radio.writes.map(([, text]) => text)).toEqual([
      '{"method":"AutoRsp","add":255,"param":1}',
      '{"method":"listsw","param":[3,0]}',
    ]);
    mocks.radio.sendNotification('near', slaveListText(slaveRow(3, { output: 0 })));
    mocks.radio.disconnect('near');
    sendSlaves(slaveRow(4));
    toggle(screen);
    expect(takeGroupCommands()).toEqual(['devlist [0]', 'listsw [4,0]']);
    sendSlaves(slaveRow(4, { output: 0 }));

    await advanceTime(5000);
    await connectBluetooth();
    const onReload = vi.fn();
    const listening = addListener('refSheBeiFenLei', onReload);
    screen.unmount();
    listening.remove();
    await flushPromises();
    expect([mocks.radio.scanning, mocks.radio.links.size, mocks.network.sockets.size, vi.getTimerCount()]).toEqual([
      false,
      0,
      0,
      0,
    ]);
    expect([onReload.mock.calls.length, takeGroupCommands(), alerts.length]).toEqual([1, [], 0]);
  });

  test('accepts lists over the broker again after a list over Bluetooth', async () => {
    const screen = openMaster();
    await advanceTime(500);
    returnPort();
    mocks.network.deliver(slaveListText(slaveRow(1)));
    await connectBluetooth();
    sendSlaves(slaveRow(2));
    expect(getShownIds(screen)).toEqual([1]);
    mocks.radio.sendNotification('near', slaveListText(slaveRow(3)));
    sendSlaves(slaveRow(4));
    expect(getShownIds(screen)).toEqual([4]);
  });

  test('passes its LAN connection to the settings page, and its LAN addresses to the screen of a slave', async () => {
    const screen = openMaster();
    await advanceTime(500);
    returnPort();
    mocks.network.deliver(slaveListText(slaveRow(7)));
    screen.gengDuoCaoZuo();
    screen.openSlave(7);
    expect(screen.navigation.openedRoutes.map(([, params]) => params)).toMatchObject([
      { connType: transports.lan, socket: expect.any(LanLink) as LanLink },
      { lanEndpoint: { remoteIP: '10.0.0.50', remotePort: 5000 } },
    ]);
  });

  test("sends LAN keep-alives again after a slave's screen has closed, even if Bluetooth was used meanwhile", async () => {
    const screen = openMaster();
    await advanceTime(500);
    returnPort();
    mocks.network.deliver(slaveListText(slaveRow(7)));
    screen.openSlave(7);
    await connectBluetooth();
    await advanceTime(5000);
    discardBrokerCalls();
    mocks.radio.disconnect('near', null);
    expect(takeBrokerCalls(mac)).toEqual([]);
    emit('refChuMoPingLieBiao');
    await flushPromises();
    mocks.network.deliver(slaveListText(slaveRow(7)));
    mocks.network.sent.length = 0;
    await advanceTime(5000);
    expect(mocks.network.sent.map(([, text]) => replaceTime(text))).toEqual([keepAlive]);
  });

  test.each([300, 10_000])(
    "doesn't query the list while a slave's screen is open, also after a gap of %i ms, but as soon as that screen closes",
    async gap => {
      const screen = openMaster(slaveRow(7), slaveRow(8));
      const setOnline = (isOnLine: boolean) =>
        mocks.broker.deliver(`returnisonline${mac}`, JSON.stringify({ isOnLine }));
      const takeListQueries = () => takeGroupCommands().filter(step => step.startsWith('devlist')).length;
      setOnline(true);
      // The first screen opens before the last query of the list is sent.
      for (const id of [7, 8]) {
        screen.openSlave(id);
        await advanceTime(1000);
        setOnline(false);
        await advanceTime(gap);
        setOnline(true);
        await advanceTime(5000);
        expect(takeListQueries()).toBe(0);
        emit('refChuMoPingLieBiao');
        expect(takeListQueries()).toBe(1);
      }
    },
  );

  test("hides the list while the master can't be reached, but not for a moment after the return from a slave's screen", async () => {
    const screen = openMaster(slaveRow(7));
    await advanceTime(1000);
    mocks.broker.deliver(`returnisonline${mac}`, '{isOnLine:false}');
    await advanceTime(1000);
    expect(screen.isOnline).toBeUndefined();
    emit('refChuMoPingLieBiao');
    await advanceTime(4999);
    expect(screen.isOnline).toBe(true);
    await advanceTime(1);
    expect(screen.isOnline).toBeUndefined();
    await advanceTime(5000);
    expect(screen.isOnline).toBe(false);
  });

  test('opens the tabs only while a slave is online, and passes the right parameters to other screens', () => {
    const screen = openMaster([5], slaveRow(12, { ...bigModel, onlineState: 2 }));
    for (const tab of ['dataGroups', 'batch', 'programs'] as const) {
      screen.setActiveTab(tab);
      expect(takeToastAtTop()).toBe('No online slaves');
    }
    screen.openSlave(0);
    expect([screen.navigation.openedRoutes, screen.batch.state.visible]).toEqual([[], false]);
    sendSlaves([5], slaveRow(7, bigModel), slaveRow(8));
    screen.setActiveTab('programs');
    screen.openSlave(7);
    screen.gengDuoCaoZuo();
    expect(screen.navigation.openedRoutes.map(([, params]) => params)).toMatchObject([
      { macAddress: mac, fixNumber: 100, connType: transports.broker, bleName: 'velmorax-7b' },
      { shebeiValue: { macAddress: mac, deviceAddress: 7 }, addr: 7, title: 'Address 007', fromQunKong: true },
      {
        sheBeiBusinessId: 'b1',
        title: 'Device',
        chanPinLeiXing: 'ChuMoPing',
        addValue: 255,
        connType: transports.broker,
      },
    ]);
  });
});

describe('the dialogs', () => {
  const invalid = 'Between 1~247, stays open';
  const exists = 'Slave address already exists, please enter another address';

  test.each([
    ['add', ' 12 ', 'listadd [12]'],
    ['add', '12abc', 'listadd [12]'],
    ['add', '0', invalid],
    ['add', '300', invalid],
    ['add', 'abc', invalid],
    ['add', '9'.repeat(25), invalid],
    ['add', '005', exists],
    ['add', '  ', invalid],
    ['edit', '9', 'listmodify [7,9]'],
    ['edit', '7', exists],
    ['edit', '248', invalid],
    ['edit', '', invalid],
  ])('in the dialog "%s", the address "%s" leads to: %s', (dialog, text, outcome) => {
    const { addPanel, actionPanel } = openMaster([5], slaveRow(7));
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
    const outcomes = [...takeGroupCommands(), takeToastAtTop(), isOpen && 'stays open'].filter(Boolean);
    expect(outcomes.join(', ')).toBe(outcome);
  });

  test("sends the slave's own address for the home slave, not a discarded input, and names the address before removing it", () => {
    const { actionPanel } = openMaster(slaveRow(7));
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

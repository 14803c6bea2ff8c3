/*
 * Runs the screens of both supply generations against a mocked broker, Bluetooth radio and LAN,
 * and compares the messages they send with what their cells show. A test opens a screen, which is
 * kept in a shared variable, and the helpers for taps and reports work on that screen, so opening
 * comes first. Reports go in as JSON text over one of the transports, and sent messages are taken
 * out of a log that starts empty again after each look. Time is faked, so timeouts and the order
 * of reports are part of what is checked.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

import type { ScreenNavigation } from '../../../navigation/Screen';
import { alerts, answerAlert } from '../../../shell/alerts';
import { addListener, emit } from '../../../shell/events';
import { setLanguage } from '../../../shell/i18n';
import { transports } from '../../../shell/links/LanLink';
import { mqttClient } from '../../../shell/links/mqtt';
import { settings } from '../../../shell/settings';
import {
  takeBrokerCalls,
  mockBroker,
  mockFiles,
  mockNavigation,
  takeToast,
  clearToasts,
  discardBrokerCalls,
} from '../../../testing/mocks';
import { mockBluetooth, mockLan } from '../../../testing/radios';
import { replaceTime } from '../../../testing/supply';
import { advanceTime, flushPromises } from '../../../testing/time';
import { connStats } from '../../kit/link/BluetoothConnector';
import type { SupplyParams } from '../params';
import { cells, createReadingCells } from './cells';
import { ClassicSupply } from './ClassicSupply';
import { SecondGenerationSupply } from './SecondGenerationSupply';
import type { SupplyScreen } from './SupplyScreen';

/**
 * The ending matters: the supply advertises itself over Bluetooth with a name that ends in 7b, and
 * the targetAddress expected below ends in 7D, which is two higher.
 */
const mac = 'A4:CF:12:34:56:7B';
const device = {
  businessId: 'b1',
  macAddress: mac,
  nickName: 'Lab PSU',
  controllerURL: '',
  productClassifyBusinessId: '',
  productBusinessId: 'p1',
};
/**
 * Months count from zero, so the 2 appears as a 3 in the exported rows below. The time is local,
 * like the times in the export.
 */
const now = new Date(2024, 2, 7, 9, 15, 5);

let broker: ReturnType<typeof mockBroker>;
let radio: ReturnType<typeof mockBluetooth>;
let network: ReturnType<typeof mockLan>;
/**
 * Holds the screen that was opened last. The helpers below read it when they are called, not when
 * they are defined.
 */
let screen: SupplyScreen;
let navigation: ReturnType<typeof mockNavigation<SupplyParams>>;

beforeEach(() => {
  // Fake timers come before the mocks and the screen, so that timers started by them can be moved
  // by the tests.
  vi.useFakeTimers({ now });
  vi.spyOn(console, 'warn').mockReturnValue();
  setLanguage('en');
  // Alerts and toasts are kept outside the screen. One left over from the test before would be
  // taken for the first alert or toast of the next.
  alerts.clear();
  clearToasts();
  [broker, radio, network] = [mockBroker(), mockBluetooth(), mockLan()];
});
// Some tests unmount the screen themselves, so unmount has to bear a second call.
afterEach(() => screen.unmount());

/** The messages since the last call. "T" stands for the present time, and "P" for a port. */
const takeCalls = () => takeBrokerCalls(mac).map(step => replaceTime(step).replace(/"PORT": 5\d{4}/, '"PORT": P'));

/**
 * Opens a screen and makes it the current one. Only the last screen is unmounted after a test, so
 * a test that opens several has to unmount the earlier ones itself. Fields in record override the
 * device, and params can override everything, including the device.
 */
function openSupply<S extends SupplyScreen>(
  Class: new (navigation: ScreenNavigation<SupplyParams>) => S,
  params = {},
  record = {},
): S {
  navigation = mockNavigation<SupplyParams>({ shebeiValue: { ...device, ...record }, title: 'Lab PSU', ...params });
  const opened = new Class(navigation);
  screen = opened;
  opened.mount();
  // The shared variable has only the base type. The return value keeps the type of the class that
  // was passed in.
  return opened;
}

/**
 * Raw values by their position in the status array. They are scaled for display: 1200 at 0 reads
 * 12.00 V and 2400 at 3 reads 24.00 V. The model at 32 decides the scale of the current at 1: 150
 * is 0.150 A for 12010 but 1.500 A for 24577. The baud rate is at 38 and the bus address at 39.
 */
const defaultStatus = { 0: 1200, 1: 150, 2: 1800, 3: 2400, 19: 3, 21: 4, 32: 12_010, 33: 109, 38: 9600, 39: 1 };
/**
 * The array has 41 entries, so the battery state at 40 is the last one. Values given by a test are
 * written after the defaults and win.
 */
const statusArray = (values: Record<number, unknown> = {}) =>
  Object.assign(Array<unknown>(41).fill(0), defaultStatus, values);
/**
 * An object passed as more replaces the default ERR instead of adding to it, so an empty object
 * gives a report without ERR. JSON.stringify drops an undefined param, which gives a report
 * without values.
 */
const report = (param: unknown, more: object = { ERR: 0 }) =>
  JSON.stringify({ MAC: mac, method: 'pw_return', param, ...more });
/**
 * The two generations listen for their status on different topics. An omitted more stays undefined
 * here, so report uses its default of no error.
 */
const deliverStatus = (param: unknown, more?: object) =>
  broker.deliver(`${screen instanceof ClassicSupply ? 'PowerRead' : 'PROWT'}${mac}`, report(param, more));
const reportOnline = () => broker.deliver(`returnisonline${mac}`, '{isOnLine:true}');
const reportLanAddress = () => broker.deliver(`returnport${mac}`, '{IP:"10.0.0.50",PORT:5000}');
const isOverlayShown = () => screen.busy.state.kaiGuanZheZhao;

/**
 * The order here is the order of the words in the expected texts below. The cells are built anew
 * on every call, so they show the present state.
 */
const allCells = () => [
  cells.output(screen),
  ...screen.statusCells,
  ...screen.tiles,
  ...createReadingCells(screen).flat(),
];
/**
 * The text wins over the icon, so an icon name appears only for cells without a text, such as a
 * battery with a known state.
 */
const getShownTexts = () =>
  allCells()
    .map(({ text, icon }) => text ?? icon ?? '')
    .join(' ');
/**
 * A missing cell makes the test fail, but a cell without a tap handler is passed over silently.
 * Tests of unknown values need the latter.
 */
const tapCell = (id: string) =>
  allCells()
    .find(cell => cell.id === id)!
    .onPress?.();
/**
 * Answers the first alert in the list, so an alert has to be open, and earlier ones have to be
 * gone.
 */
const tapAlertButton = (text: string) => answerAlert(alerts[0]!.buttons.find(button => button.text === text));
/**
 * Column 2 of a recorded row is the voltage, after the day and the time.
 */
const recordedVoltages = () => screen.recording.daoChuData.map(row => row[2]).join(' ');

test('classic: subscribes and queries when the screen opens and when its settings page closes', async () => {
  openSupply(ClassicSupply);
  await flushPromises();
  const refresh = `PowerRefresh 1 {"method":"refresh", "MAC":"${mac}", "time":T}`;
  // Entries with a plus sign are subscriptions, the others are published messages. The port isn't
  // in this list, because it is announced only when the screen opens.
  const openingMessages = [
    '+returnisonline 0',
    ...['returnversion', 'returnupdate', 'PowerRead', 'returnport'].map(topic => `+${topic} 1`),
    `findport 1 {method: "find", mac: "${mac}"}`,
    '+wifimodulereturn 1',
    'wifimodulewrite 1 {method: "rd", BaudRate: 9600,SlaveAdd:0}',
    refresh,
  ];
  expect([takeCalls(), isOverlayShown()]).toEqual([
    [...openingMessages, 'appport 1 {"IP": [10,0,0,7], "PORT": P}'],
    false,
  ]);
  emit('refDianYuanParam');
  expect([takeCalls(), isOverlayShown()]).toEqual([[...openingMessages, refresh], false]);

  // After a reconnect, one more refresh command is sent with an overlay, but not twice within five seconds.
  reportOnline();
  // No time passes between the two rounds, so the second refresh falls within the five seconds. It
  // is replaced by a toast, while the overlay is shown in both rounds.
  for (const [extra, toast] of [
    [[refresh], undefined],
    [[], 'Refresh interval is more than 5 seconds'],
  ] as const) {
    broker.isConnected = false;
    // The mocked connect finishes one step later. The screen therefore meets a disconnected broker
    // when the event arrives, and has to wait for the connection before it sends.
    vi.spyOn(mqttClient, 'connect').mockImplementationOnce(async () => {
      await Promise.resolve();
      broker.isConnected = true;
    });
    emit('refDianYuanParam');
    await flushPromises();
    expect([takeCalls(), isOverlayShown(), takeToast()]).toEqual([[...openingMessages, ...extra], true, toast]);
  }
});

// The columns are the opening parameters, the device record, the address in use, the event on
// closing, the route and its addValue. A parameter of 0 isn't used as an address, so the 3 from
// the record applies, yet addValue passes on the 0. A parameter of 7 wins over the record.
test.each([
  [{}, {}, null, 'refSheBeiFenLei', 'SheBeiCaoZuoIndexDianYuanCaoZuo02Screen', null],
  [{ addr: 0 }, { deviceAddress: 3 }, 3, 'refChuMoPingLieBiao', 'SheBeiCaoZuoIndexDianYuanCaoZuoChuMoPing', 0],
  [{ addr: 7 }, { deviceAddress: 3 }, 7, 'refChuMoPingLieBiao', 'SheBeiCaoZuoIndexDianYuanCaoZuoChuMoPing', 7],
] as const)(
  'second generation, parameters %j and record %j: uses the right bus address from opening to closing',
  async (params, record, addr, event, route, addValue) => {
    openSupply(SecondGenerationSupply, params, record);
    await flushPromises();
    const find = `{"method":"find","add":${addr},"time":T}`;
    expect(takeCalls()).toEqual([
      '+PROWT 0',
      `APPWT 0 ${find}`,
      '+returnisonline 0',
      ...['returnversion', 'returnupdate', 'PowerRead', 'returnport'].map(topic => `+${topic} 1`),
      `findport 1 {"method":"find", mac:"${mac}","add":${addr}}`,
      '+wifimodulereturn 1',
      `APPWT 0 {"method":"AiStatus","MAC":"${mac}","add":${addr},"time":T}`,
      `appport 1 {"IP": [10,0,0,7], "PORT": P,"add":${addr}}`,
    ]);
    expect(isOverlayShown()).toBe(true);
    broker.deliver(`returnversion${mac}`, '{version:"1.2.3"}');
    // A screen with a known address ignores reports from other addresses, so the report has to
    // carry the expected one.
    deliverStatus(statusArray({ 39: addr ?? 1 }));
    navigation.params.navigateCaoZuoPress!();
    const expectedParams = {
      addr,
      addValue,
      guJianVersion: '1.2.3',
      chanPinXingHao: 12_010,
      chanPinGuJianVersion: 109,
      connType: transports.broker,
      connStat: connStats.disconnected,
      socket: null,
      targetAddress: 'A4:CF:12:34:56:7D',
    };
    expect(navigation.openedRoutes).toMatchObject([[route, expectedParams]]);
    emit('refDianYuanParam');
    expect([takeCalls(), isOverlayShown()]).toEqual([[`APPWT 1 ${find}`], true]);
    deliverStatus(statusArray({ 39: addr ?? 1 }));
    // The route was opened after the first report, but its array has two rows after the second. It
    // holds the same array that the recording keeps filling, not a copy.
    expect(navigation.openedRoutes[0]![1]).toHaveProperty('daoChuData.length', 2);

    // The scan has to be running before the supply advertises itself, and the connection then
    // needs time for its first four writes.
    await advanceTime(500);
    radio.advertise('near', 'velmorax-7b');
    await advanceTime(1600);
    expect(radio.writes.map(([, text]) => replaceTime(text))).toEqual([
      '{"method":"AutoRsp","param":1}',
      find,
      `{"method":"AutoRsp","param":1,"add":${addr},"time":T}`,
      `{"method":"AiStatus","MAC":"${mac}","add":${addr},"time":T}`,
    ]);

    const events: string[] = [];
    // Listening starts only now, so that just the events caused by closing are collected.
    const listening = (['refSheBeiFenLei', 'refChuMoPingLieBiao'] as const).map(name =>
      addListener(name, () => events.push(name)),
    );
    screen.unmount();
    listening.forEach(subscription => subscription.remove());
    await flushPromises();
    // Closing has to leave nothing behind: no timer, no Bluetooth link and no LAN socket. Which
    // list is told to refresh depends on whether the supply has a bus address.
    expect([events, vi.getTimerCount(), radio.links.size, network.sockets.size]).toEqual([[event], 0, 0, 0]);
  },
);

describe.each([
  ['classic', ClassicSupply],
  ['second', SecondGenerationSupply],
] as const)('%s', (generation, Class) => {
  const classic = generation === 'classic';
  beforeEach(async () => {
    openSupply<SupplyScreen>(Class);
    await flushPromises();
    reportOnline();
    // Drops the opening messages, so that the tests below see only what they cause themselves.
    discardBrokerCalls();
  });

  // Goes through the dialog twice, first with the refusing button. The tests expect exactly one
  // command, so a refusal that sends something makes them fail. A function is returned because the
  // table of commands is built before a screen exists.
  const answerDialog = (id: string, no: string, yes: string) => () => {
    for (const button of [no, yes]) {
      tapCell(id);
      tapAlertButton(button);
    }
  };
  const enterValue = (name: 'V-SET' | 'S-OWH', text: string, unit?: string) => () => {
    screen.editRegister(name);
    screen.keypad.handleConfirm(text, unit);
  };
  // method, value, reported status, what the user does, whether a classic supply expects keys in quotes
  test.each<[string, number, Record<number, number>, () => void, 'quoted'?]>([
    ['ONOFF', 1, {}, () => tapCell('output')],
    ['ONOFF', 0, { 16: 2 }, () => tapCell('output')],
    ['DEVICE', 1, { 34: 2, 16: 1 }, answerDialog('output', 'Cancel', 'Ok')],
    ['PROTECT', 0, { 15: 20 }, answerDialog('alarm', 'Cancel', 'Confirm')],
    ['BUZZER', 0, { 18: 1 }, () => tapCell('buzzer')],
    ['LOCK', 0, { 14: 2 }, () => tapCell('lock'), 'quoted'],
    ['F-C', 1, {}, () => tapCell('probe')],
    ['S-INI', 0, { 31: 2 }, () => screen.toggleSwitch('S-INI')],
    ['clearTime', 0, {}, answerDialog('hours', 'Cancel', 'ok'), 'quoted'],
    ['clearAh', 0, {}, answerDialog('capacity', 'Cancel', 'ok'), 'quoted'],
    ['clearWh', 0, {}, answerDialog('energy', 'Cancel', 'ok'), 'quoted'],
    ['EXTRACT-M', 0, {}, () => [tapCell('EXTRACT-M'), screen.confirmSlider()]],
    ['V-SET', -100, {}, enterValue('V-SET', '-1')],
    ['S-OWH', 20_000, { 32: 24_577 }, enterValue('S-OWH', '2', 'KWh')],
  ])('sends the command %s with the value %i', (method, value, values, act, quoted) => {
    // The status decides what a tap sends: with 2 at position 16 the output is on, so the tap
    // sends 0, while the default of 0 makes it send 1. Typed values are scaled: -1 V becomes -100,
    // and 2 KWh are 2000 Wh, which this model takes as 20000 tenths.
    deliverStatus(statusArray(values));
    act();
    const classicCommand = quoted
      ? `PowerWrite 1 {"method":"${method}","param":${value},"time":T}`
      : `PowerWrite 1 {method: "${method}", param: ${value}, "time":T}`;
    const command = `APPWT 1 {"method":"${method}","param":${value},"add":null,"time":T}`;
    expect([takeCalls(), isOverlayShown()]).toEqual([[classic ? classicCommand : command], true]);
  });

  test('shows the reported values, and "--" for unknown ones, which send nothing when tapped', () => {
    // The second generation has cells for battery, MPPT and program where the classic one has
    // mode, sleep and backlight.
    const nothing = classic
      ? '-- -- -- -- -- --V --m -- M-- -- -- --:--:-- --Ah --Wh'
      : '-- -- -- -- -- --V solar ai M-- -- -- --:--:-- --Ah --Wh';
    expect([getShownTexts(), screen.hasProbeLimit]).toEqual([nothing, !classic]);
    // Cells that open another screen may react here. What counts is that no message, alert, keypad
    // or slider results from an unknown value.
    allCells().forEach(cell => cell.onPress?.());
    screen.editRegister('V-SET');
    expect([takeCalls(), alerts.length, screen.keypad.state.request, screen.state.slider]).toEqual([
      [],
      0,
      undefined,
      undefined,
    ]);

    // The 1, 5 and 9 at positions 6 to 8 become the time 1:5:9. The 8888 at 10 shows as an unknown
    // probe temperature, while the inner temperature of 0 is a real reading.
    deliverStatus(
      statusArray({ 6: 1, 7: 5, 8: 9, 10: 8888, 11: 1, 13: 500, 15: 13, 16: 1, 17: 1, 18: 2, 32: 24_577, 40: 2 }),
    );
    const shown = classic
      ? 'ON BTF CC noBuzzer unlocked 24.00V 3m 0 M4 0.0ºF --ºF 1:5:9 0.000Ah 0.00Wh'
      : 'ON batteryCharging BTF noBuzzer unlocked 24.00V solar ai M4 0.0ºF --ºF 1:5:9 0.000Ah 0.00Wh';
    expect([getShownTexts(), screen.currentSetpointText]).toEqual([shown, classic ? '05.00' : '5.00']);
    // None of these is an array. Such a report ends the wait for a reply but leaves the values
    // alone, so the overlay is switched on again before each one.
    for (const param of [undefined, 'open', { 0: 1 }]) {
      screen.busy.caoZuoZhongEnable();
      deliverStatus(param);
      expect([getShownTexts(), isOverlayShown()]).toEqual([shown, false]);
    }
    // This is an array, so it replaces the old values, and each unusable or missing entry becomes
    // unknown. It adds no row to the recording, which still has only the 12.00 from before.
    deliverStatus(['x', null, {}, [1], 1e300]);
    for (const id of ['output', 'lock', 'buzzer', 'probe']) tapCell(id);
    // If the array is too short for the battery's state, the battery is shown as full.
    const broken = classic ? nothing : nothing.replace('-- --', '-- batteryFull');
    expect([getShownTexts(), screen.hasProbeLimit, recordedVoltages(), takeCalls()]).toEqual([
      broken,
      false,
      '12.00',
      [],
    ]);
  });

  test('scales currents as before if a status contains no model', () => {
    // The first status has a model that counts hundredths of an ampere, and the second has 0
    // there. The 5 A typed below must still become 500. With the scale of the default model they
    // would become 5000.
    for (const status of [statusArray({ 32: 24_577 }), Array<number>(41).fill(0)]) deliverStatus(status);
    discardBrokerCalls();
    screen.editRegister('I-SET');
    screen.keypad.handleConfirm('5');
    expect(takeCalls()).toEqual([expect.stringMatching(/"?method"?: ?"I-SET", ?"?param"?: ?500,/)]);
  });

  test('shows only one alert for reports with an error or without ERR, and uses their values', () => {
    deliverStatus(statusArray());
    expect(alerts).toHaveLength(0);
    // The empty object leaves ERR out, which counts as an error like ERR 1 in the next report.
    // Both voltages are recorded all the same.
    deliverStatus(statusArray({ 0: 500 }), {});
    deliverStatus(statusArray({ 0: 600 }), { ERR: 1 });
    expect([alerts.map(({ message }) => message.slice(0, 6)), recordedVoltages()]).toEqual([
      ['Modbus'],
      '12.00 5.00 6.00',
    ]);
  });

  test('keeps showing a typed value if there is no reply, and waits ten seconds after each command', async () => {
    deliverStatus(statusArray());
    tapCell('output');
    deliverStatus(statusArray());
    await advanceTime(9000);
    enterValue('V-SET', '12.34')();
    // The first command was given 9 seconds before the second. If its timer were still running,
    // the overlay would vanish after one more second, but it has to last the full ten seconds from
    // the second command.
    await advanceTime(9999);
    expect([isOverlayShown(), takeToast()]).toEqual([true, undefined]);
    await advanceTime(1);
    // The typed 12.34 V stays as 1234 after the timeout, although no report has confirmed it.
    expect([screen.state.supply['V-SET'], isOverlayShown(), takeToast()]).toEqual([1234, false, 'Operation timeout']);
    broker.deliver(`returnupdate${mac}`, '{update:5}');
    expect(takeToast()).toBe('upgrade fails, error code: 5');
  });

  test('a quick second tap switches back, even if an older report arrives between the taps', async () => {
    deliverStatus(statusArray());
    // The report after each tap still says that the output is off. It hides the overlay but must
    // not undo the tap, or the second tap would send 1 again instead of 0.
    const tapOutput = () => {
      tapCell('output');
      deliverStatus(statusArray());
      return [
        isOverlayShown(),
        getShownTexts().split(' ')[0],
        ...takeCalls().flatMap(step => /ONOFF.*?(\d)/.exec(step)?.[1] ?? []),
      ];
    };
    expect([tapOutput(), tapOutput(), tapOutput()]).toEqual([
      [false, 'ON', '1'],
      [false, 'OFF', '0'],
      [false, 'ON', '1'],
    ]);
    // This report has an alarm code, and its output position is shown right away in spite of the
    // last tap.
    deliverStatus(statusArray({ 15: 2 }));
    expect(getShownTexts()).toMatch(/^OFF/);
    deliverStatus(statusArray({ 16: 1 }));
    // The tap shows at once, before it is known that the command can't be sent. Once the
    // connection has failed, the position from the last report returns.
    Object.assign(broker, { isConnected: false, isReachable: false });
    tapCell('output');
    expect(getShownTexts()).toMatch(/^OFF/);
    await flushPromises();
    expect(getShownTexts()).toMatch(/^ON/);
  });

  test('a command that is given while disconnected is sent once or never', async () => {
    deliverStatus(statusArray());
    for (const reachable of [false, true]) {
      Object.assign(broker, { isConnected: false, isReachable: reachable });
      tapCell(reachable ? 'lock' : 'output');
      // Eleven seconds exceed the ten-second timeout. The output command is given up in the first
      // round and must not go out when the second round connects.
      await advanceTime(11_000);
    }
    expect(takeCalls().flatMap(step => /ONOFF|LOCK/.exec(step) ?? [])).toEqual(['LOCK']);
  });

  test('never sends an unknown baud rate or address, and keeps the known ones if a report has none', () => {
    const rate = 'APPWT 1 {"method":"BaudRate","param":19200,"add":null,"time":T}';
    screen.selectBaudRate(19_200);
    // A classic supply gets the baud rate and the address in one message. While they are unknown
    // it sends a query instead, whereas the second generation can send the rate alone.
    expect(takeCalls()).toEqual([classic ? 'wifimodulewrite 1 {method: "rd", BaudRate: 9600,SlaveAdd:0}' : rate]);
    if (classic) broker.deliver(`wifimodulereturn${mac}`, '{BaudRate:19200,SlaveAdd:2}');
    else deliverStatus(statusArray({ 38: 19_200 }));
    expect(isOverlayShown()).toBe(false);
    broker.deliver(`wifimodulereturn${mac}`, '{ali:[5,1]}');
    // Cutting the array at 36 removes the baud rate at 38 and the address at 39. The known 19200
    // has to survive this and go out with the new address.
    deliverStatus(statusArray().slice(0, 36));
    screen.editAddress();
    screen.keypad.handleConfirm('0');
    expect(takeCalls()).toEqual(
      classic
        ? ['wifimodulewrite 1 {method: "wr", BaudRate: 19200, SlaveAdd: 0}']
        : [rate, 'APPWT 1 {"method":"SlaveAdd","param":0,"add":null,"time":T}'],
    );
  });

  test("a baud rate that was lost isn't sent with the next address", async () => {
    if (classic) broker.deliver(`wifimodulereturn${mac}`, '{BaudRate:19200,SlaveAdd:2}');
    deliverStatus(statusArray({ 38: 19_200, 39: 2 }));
    Object.assign(broker, { isConnected: false, isReachable: false });
    screen.selectBaudRate(9600);
    await flushPromises();
    // The rate that couldn't be sent has to be rolled back here, since the next address change
    // sends the current rate along.
    expect(screen.state.boTeLv).toBe(19_200);
    Object.assign(broker, { isConnected: true, isReachable: true });
    discardBrokerCalls();
    screen.editAddress();
    screen.keypad.handleConfirm('5');
    expect(takeCalls().join()).toMatch(/19200.*5/);
  });

  test('rolls back a new address that was lost, even if other reports have hidden the overlay', async () => {
    // Classic supplies report their bus settings in a message of their own, the second generation
    // in the status array from the broker.
    const reportBusSettings = () => {
      if (classic) broker.deliver(`wifimodulereturn${mac}`, '{BaudRate:9600,SlaveAdd:2}');
      deliverStatus(statusArray({ 38: 9600, 39: 2 }));
    };
    reportBusSettings();
    reportLanAddress();
    network.deliver(report(statusArray()));
    screen.editAddress();
    screen.keypad.handleConfirm('5');
    discardBrokerCalls();
    // These reports hide the overlay but don't confirm the address 5. The rollback must therefore
    // not depend on the overlay still being shown.
    network.deliver(report(statusArray({ 38: 9600, 39: 2 })));
    deliverStatus(statusArray());
    await advanceTime(10_000);
    // A classic screen asks for the settings again after the timeout, and the test answers like a
    // supply that kept address 2. The answer is given only if the question was sent.
    if (takeCalls().some(step => step.startsWith('wifimodulewrite 1 {method: "rd"'))) reportBusSettings();
    expect(screen.state.sheBeiDiZhi).toBe(2);
  });

  test('records a report once if it arrives over two transports, and records from the broker again after the LAN is disconnected', async () => {
    const folder = mockFiles();
    reportLanAddress();
    // Each report arrives from the broker and 0.9 seconds later from the LAN, one second per
    // round. Only the first arrival may give a row, so the rows are at seconds 05 and 06.
    for (const param of [statusArray(), statusArray({ 0: 1300, 32: 24_577 })]) {
      deliverStatus(param);
      await advanceTime(900);
      network.deliver(report(param));
      await advanceTime(100);
    }
    screen.busy.caoZuoZhongEnable();
    network.deliver(report(undefined));
    // A LAN report without values hides the overlay only in the second generation.
    expect(isOverlayShown()).toBe(classic);
    // After 15 seconds of silence the LAN counts as disconnected, so the broker's report is
    // recorded again. Together with the two seconds before, this gives second 22 in the last row
    // and in the file name.
    await advanceTime(15_000);
    deliverStatus(statusArray({ 0: 5, 2: 'x' }));
    await screen.daoChuShuJu();
    // The mark at the start lets spreadsheet programs recognize UTF-8. The unusable power in the
    // last report leaves an empty field, so the later columns keep their places.
    const lines = [
      '\uFEFFCompany: Velmorax',
      'Day,Time,Voltage(V),Current(A),Power(W),INPUT(V)',
      '3-7,09:15:05,12.00,0.150,18.00,24.00',
      '3-7,09:15:06,13.00,1.500,180.00,24.00',
      '3-7,09:15:22,0.05,0.150,,24.00',
    ];
    expect([...folder.saved]).toEqual([['Lab PSU20240307091522.csv', `${lines.join('\r\n')}\r\n`]]);
    expect(screen.recording.state.trace.dataList.map(({ current }) => current)).toEqual([0.15, 1.5, 0.15]);
  });
});

test('classic: a slider keeps its position after the dialog was closed until another edit, and no toasts are shown while offline', async () => {
  openSupply(ClassicSupply);
  deliverStatus(statusArray());
  await flushPromises();
  discardBrokerCalls();
  // Opens the dialog, notes the position and confirms. An unchanged position sends nothing, so the
  // result then has just one entry.
  const confirmSlider = () => {
    tapCell('SLEEP');
    const shown = screen.sliderValue;
    screen.confirmSlider();
    return [shown, ...takeCalls()];
  };
  expect(confirmSlider()).toEqual([3]);
  tapCell('SLEEP');
  screen.moveSlider(5);
  // Clearing the slider closes the dialog without confirming. The position 5 is kept and sent the
  // next time, but editing another register discards it, even if nothing is typed.
  screen.state.slider = undefined;
  expect(confirmSlider()).toEqual([5, 'PowerWrite 1 {method: "SLEEP", param: 5, "time":T}']);
  screen.editRegister('S-OVP');
  screen.keypad.handleConfirm('');
  expect([confirmSlider(), takeToast()]).toEqual([[3], undefined]);
});

test("second generation: a slave is reached at its master's LAN address if the broker calls the master offline", async () => {
  const lanEndpoint = { remoteIP: '10.0.0.50', remotePort: 5000, realIp: '10.0.0.66' };
  const supply = openSupply(SecondGenerationSupply, { addr: 7, lanEndpoint });
  broker.deliver(`returnisonline${mac}`, '{isOnLine:false}');
  await advanceTime(5000);
  // The request goes to realIp and not to remoteIP, and carries the slave's address 7.
  expect(network.sent.at(-1)).toEqual(['10.0.0.66:5000', expect.stringContaining('"AutoRsp","param":1,"add":7,')]);
  network.deliver(report(statusArray({ 39: 7 })));
  expect(supply.isOnline).toBe(true);
});

test('second generation: ignores bus settings from the LAN, and returns to the broker after a Modbus error', async () => {
  const second = openSupply(SecondGenerationSupply);
  await flushPromises();
  reportLanAddress();
  network.deliver(report(statusArray({ 32: 24_577 })));
  // The LAN report contains a baud rate of 9600, but the second generation accepts bus settings
  // only from the broker.
  expect(second.state.boTeLv).toBeUndefined();
  tapCell('ai');
  // The report with an error still delivers its values, which the battery screen receives, but the
  // transport passed on is the broker again.
  network.deliver(report(statusArray(), { ERR: 1 }));
  tapCell('battery');
  expect(navigation.openedRoutes).toMatchObject([
    [
      'SheBeiCaoZuoIndexDianYuanCaoZuoAIScreen',
      { macAddress: mac, connType: transports.lan, fixNumber: 100, bleName: 'velmorax-7b' },
    ],
    ['SheBeiCaoZuoIndexDianYuanCaoZuoDianChiScreen', { connType: transports.broker, powerReadParam: statusArray() }],
  ]);
});

test('second generation: shows over every transport whether the supply runs a program', async () => {
  const supply = openSupply(SecondGenerationSupply);
  const deliverOver = {
    broker: (text: string) => broker.deliver(`PROWT${mac}`, text),
    lan: (text: string) => network.deliver(text),
    bluetooth: (text: string) => radio.sendNotification('near', text),
  };
  // Any of the states used here except 0 means that a program is running, and the tile is animated
  // then.
  const showsProgram = (transport: keyof typeof deliverOver, status: number) => {
    deliverOver[transport](`{"method":"AiStatus","param":[${status}]}`);
    return supply.tiles.find(({ id }) => id === 'ai')?.isAnimated;
  };
  expect([showsProgram('broker', 3), showsProgram('broker', 0)]).toEqual([true, false]);
  await flushPromises();
  reportLanAddress();
  network.deliver(report(statusArray()));
  // The program screens use the broker meanwhile.
  expect([showsProgram('lan', 1), showsProgram('broker', 0)]).toEqual([true, false]);
  await advanceTime(500);
  radio.advertise('near', 'velmorax-7b');
  await advanceTime(1600);
  radio.sendNotification('near', report(statusArray()));
  expect([showsProgram('bluetooth', 1), showsProgram('bluetooth', 0)]).toEqual([true, false]);
});

test('second generation: soon after the last connection was lost, the old readings are hidden', async () => {
  const supply = openSupply(SecondGenerationSupply);
  await advanceTime(500);
  radio.advertise('near', 'velmorax-7b');
  await advanceTime(1600);
  radio.sendNotification('near', report(statusArray()));
  // The broker calls the supply offline, but the Bluetooth link still counts. Only after that link
  // is lost does the state become unknown, within 3 seconds, and then offline, within 10.
  broker.deliver(`returnisonline${mac}`, '{isOnLine:false}');
  expect(supply.isOnline).toBe(true);
  radio.disconnect('near');
  expect(supply.isOnline).toBe(true);
  await advanceTime(3000);
  expect(supply.isOnline).toBeUndefined();
  await advanceTime(7000);
  expect(supply.isOnline).toBe(false);
});

test('second generation: the baud rate and the address wait for the broker, even if Bluetooth is connected', async () => {
  openSupply(SecondGenerationSupply);
  await advanceTime(500);
  radio.advertise('near', 'velmorax-7b');
  await advanceTime(2000);
  radio.sendNotification('near', report(statusArray()));
  for (const reachable of [false, true]) {
    Object.assign(broker, { isConnected: false, isReachable: reachable });
    screen.selectBaudRate(reachable ? 4800 : 2400);
    await flushPromises();
  }
  // The first four writes belong to the opening. The rate 2400 is missing because the broker
  // couldn't be reached, so it wasn't sent over Bluetooth either. The 4800 follows together with
  // the address.
  expect(radio.writes.slice(4).map(([, text]) => /"\w+","param":\d+/.exec(text)?.[0])).toEqual([
    '"BaudRate","param":4800',
    '"SlaveAdd","param":1',
  ]);
});

test("behind a master: ignores the status of other slaves, and uses the slave's new address after a change", async () => {
  openSupply(SecondGenerationSupply, { addr: 2 });
  await flushPromises();
  discardBrokerCalls();
  const big = { 13: 800, 32: 24_577 };
  deliverStatus(statusArray({ 39: 7 }));
  expect([screen.state.powerReadParam, isOverlayShown()]).toEqual([undefined, true]);
  deliverStatus(statusArray({ ...big, 39: 2 }));
  screen.editRegister('I-SET');
  // This report from slave 7 has a model with another current scale. If it were used while the
  // keypad is open, 1.5 A would be sent as 1500 instead of 150.
  deliverStatus(statusArray({ 39: 7 }));
  screen.keypad.handleConfirm('1.5');
  screen.selectBaudRate(19_200);
  const commands = ['I-SET","param":150', 'BaudRate","param":19200', 'SlaveAdd","param":2'];
  expect(takeCalls()).toEqual(commands.map(command => `APPWT 1 {"method":"${command},"add":2,"time":T}`));

  // Each row has the slave that reports and the number of queries expected. Rounds are 4 seconds
  // apart: one round without slave 2 is tolerated, after 8 seconds it is queried once, and 4
  // seconds later not again.
  for (const [slave, queryCount] of [
    [7, 0],
    [2, 0],
    [7, 0],
    [7, 1],
    [7, 0],
  ] as const) {
    await advanceTime(4000);
    deliverStatus(statusArray({ ...big, 39: slave }));
    expect(takeCalls()).toEqual(Array(queryCount).fill('APPWT 1 {"method":"find","add":2,"time":T}'));
  }

  screen.editAddress();
  screen.keypad.handleConfirm('5');
  // A report from the old address doesn't end the wait. Only the report from 5 confirms the
  // change, and its values are used at once.
  deliverStatus(statusArray({ ...big, 39: 2 }));
  expect(isOverlayShown()).toBe(true);
  deliverStatus(statusArray({ ...big, 0: 500, 39: 5 }));
  expect([screen.state.sheBeiDiZhi, screen.state.supply.voltage, isOverlayShown()]).toEqual([5, 500, false]);

  // The master refuses the next address.
  screen.editAddress();
  screen.keypad.handleConfirm('6');
  // The first report from the old address may have been on its way before the change, so the
  // overlay stays. The second one shows that the address was refused.
  const reportOldAddress = () => {
    deliverStatus(statusArray({ ...big, 39: 5 }));
    return isOverlayShown();
  };
  expect([reportOldAddress(), reportOldAddress(), screen.state.sheBeiDiZhi]).toEqual([true, false, 5]);

  // Commands now contain the new address. The address of another slave is refused.
  discardBrokerCalls();
  screen.editAddress();
  screen.keypad.handleConfirm('7');
  // Another slave already answers at 7, so this report doesn't prove that the change worked. The
  // next one from 5 settles it, and the lock command goes to 5.
  deliverStatus(statusArray({ ...big, 0: 700, 39: 7 }));
  deliverStatus(statusArray({ ...big, 39: 5 }));
  tapCell('lock');
  expect([screen.state.sheBeiDiZhi, ...takeCalls().map(step => /"\w+","param":\d+,"add":\d/.exec(step)?.[0])]).toEqual([
    5,
    ...['BaudRate","param":9600', 'SlaveAdd","param":7', 'LOCK","param":1'].map(command => `"${command},"add":5`),
  ]);
  screen.unmount();

  // The device record still has the address from before.
  openSupply(SecondGenerationSupply, {}, { deviceAddress: 3 });
  // The change to 5 outlives the screen: the report is accepted although the record says 3.
  deliverStatus(statusArray({ 39: 5 }));
  expect(screen.state.sheBeiDiZhi).toBe(5);
});

test('behind a master: the slave is offline if the master lists it as such or has removed it, until its next report', async () => {
  const openSlave = (params: object, record = {}) => {
    const supply = openSupply(SecondGenerationSupply, params, record);
    deliverStatus(statusArray({ 39: 7 }));
    return supply;
  };
  const deliverList = (...rows: number[][]) =>
    broker.deliver(`PROWT${mac}`, JSON.stringify({ method: 'devlist', param: rows }));
  const supply = openSlave({ addr: 7 });
  // Delivers the lists one second apart, as the result depends on several lists in a row.
  const isOnlineAfterLists = async (...lists: number[][][]) => {
    for (const rows of lists) {
      deliverList(...rows);
      await advanceTime(1000);
    }
    await advanceTime(500);
    return supply.isOnline;
  };
  // A row starts with the slave's address. Its last number is 0 if the slave is offline.
  const [other, online, offline] = [
    [3, 0, 1],
    [7, 0, 2],
    [7, 0, 0],
  ];
  expect(await isOnlineAfterLists([other, online])).toBe(true);
  // The slave may be listed as offline, left out, or the list may be empty. One such list is
  // forgiven if the next has the slave online, while two in a row make it offline.
  for (const missing of [[other, offline], [other], []]) {
    // The slave has missed a single query.
    expect(await isOnlineAfterLists(missing, [other, online])).toBe(true);
    expect(await isOnlineAfterLists(missing, missing)).toBe(false);
    // A report from slave 3 must not bring slave 7 back. Its own report does, which also restores
    // the starting point for the next round.
    deliverStatus(statusArray({ 39: 3 }));
    expect(supply.isOnline).toBe(false);
    deliverStatus(statusArray({ 39: 7 }));
    expect(supply.isOnline).toBe(true);
  }

  // After an address change, the list has the new address before the slave reports it.
  supply.editAddress();
  supply.keypad.handleConfirm('8');
  // The lists no longer contain 7, so without regard to the pending change to 8 the slave would
  // count as removed.
  expect(await isOnlineAfterLists([other, [8, 0, 1]])).toBe(true);
  deliverStatus(statusArray({ 39: 8 }));
  expect(await isOnlineAfterLists([other, [8, 0, 1]])).toBe(true);
  supply.unmount();

  // The address in a device record may be outdated.
  const recorded = openSlave({}, { deviceAddress: 7 });
  // The list lacks address 7, but here the address comes only from the record, so its absence
  // proves nothing and the slave stays online.
  deliverList([3, 0, 1]);
  await advanceTime(5000);
  expect(recorded.isOnline).toBe(true);
});

test('only supplies with a weather display have the weather button, but not behind a master', () => {
  const display = { productBusinessId: settings.products.displayPowerSupplyProductId };
  const hasWeatherButton = (params: object, record: object) => {
    const { hasWeatherDisplay } = openSupply(SecondGenerationSupply, params, record);
    // Three screens are opened in one test, so each is closed before the next one opens.
    screen.unmount();
    return hasWeatherDisplay;
  };
  expect([
    hasWeatherButton({}, display),
    hasWeatherButton({ fromQunKong: true }, display),
    hasWeatherButton({}, {}),
  ]).toEqual([true, false, false]);
});

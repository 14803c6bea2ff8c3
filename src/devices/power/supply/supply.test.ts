import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

import type { ScreenNavigation } from '../../../navigation/Screen';
import { alerts, answerAlert } from '../../../shell/alerts';
import { addListener, emit } from '../../../shell/events';
import { setLanguage } from '../../../shell/i18n';
import { mqttClient } from '../../../shell/links/mqtt';
import { settings } from '../../../shell/settings';
import { takeBrokerCalls, mockBroker, mockFiles, mockNavigation, takeToast } from '../../../testing/mocks';
import { mockBluetooth, mockLan } from '../../../testing/radios';
import { withoutTime } from '../../../testing/supply';
import type { SupplyParams } from '../params';
import { cells, readingCells } from './cells';
import { ClassicSupply } from './ClassicSupply';
import { SecondGenerationSupply } from './SecondGenerationSupply';
import type { SupplyScreen } from './SupplyScreen';

const mac = 'A4:CF:12:34:56:7B';
const device = {
  businessId: 'b1',
  macAddress: mac,
  nickName: 'Lab PSU',
  controllerURL: '',
  productClassifyBusinessId: '',
  productBusinessId: 'p1',
};
const now = new Date(2024, 2, 7, 9, 15, 5);
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

let broker: ReturnType<typeof mockBroker>;
let radio: ReturnType<typeof mockBluetooth>;
let network: ReturnType<typeof mockLan>;
let screen: SupplyScreen;
let navigation: ReturnType<typeof mockNavigation<SupplyParams>>;

beforeEach(() => {
  vi.useFakeTimers({ now });
  vi.spyOn(console, 'warn').mockReturnValue();
  setLanguage('en');
  alerts.clear();
  takeToast();
  [broker, radio, network] = [mockBroker(), mockBluetooth(), mockLan()];
});
afterEach(() => screen.unmount());

/** With the time of this moment as T. */
const steps = () => takeBrokerCalls(mac).map(step => withoutTime(step).replace(/"PORT": 5\d{4}/, '"PORT": P'));

function open<S extends SupplyScreen>(
  Class: new (navigation: ScreenNavigation<SupplyParams>) => S,
  params = {},
  record = {},
): S {
  navigation = mockNavigation<SupplyParams>({ shebeiValue: { ...device, ...record }, title: 'Lab PSU', ...params });
  const opened = (screen = new Class(navigation));
  opened.mount();
  return opened;
}

const defaultStatus = { 0: 1200, 1: 150, 2: 1800, 3: 2400, 19: 3, 21: 4, 32: 12_010, 33: 109, 38: 9600, 39: 1 };
const statusArray = (values: Record<number, unknown> = {}) =>
  Object.assign(Array<unknown>(41).fill(0), defaultStatus, values);
const report = (param: unknown, more: object = { ERR: 0 }) =>
  JSON.stringify({ MAC: mac, method: 'pw_return', param, ...more });
const deliverStatus = (param: unknown, more?: object) =>
  broker.deliver(`${screen instanceof ClassicSupply ? 'PowerRead' : 'PROWT'}${mac}`, report(param, more));
const reportOnline = () => broker.deliver(`returnisonline${mac}`, '{isOnLine:true}');
const returnPort = () => broker.deliver(`returnport${mac}`, '{IP:"10.0.0.50",PORT:5000}');
const isOverlayShown = () => screen.busy.state.kaiGuanZheZhao;

const allCells = () => [cells.output(screen), ...screen.statusCells, ...screen.tiles, ...readingCells(screen).flat()];
const shownTexts = () =>
  allCells()
    .map(({ text, icon }) => text ?? icon ?? '')
    .join(' ');
const tap = (id: string) =>
  allCells()
    .find(cell => cell.id === id)!
    .onPress?.();
const answer = (text: string) => answerAlert(alerts[0]!.buttons.find(button => button.text === text));
const recordedVoltages = () => screen.recording.daoChuData.map(row => row[2]).join(' ');

test('the classic screen: opening, back from its settings, closing', async () => {
  open(ClassicSupply);
  await pass(0);
  const refresh = `PowerRefresh 1 {"method":"refresh", "MAC":"${mac}", "time":T}`;
  const setUp = [
    '+returnisonline 0',
    ...['returnversion', 'returnupdate', 'PowerRead', 'returnport'].map(topic => `+${topic} 1`),
    `findport 1 {method: "find", mac: "${mac}"}`,
    '+wifimodulereturn 1',
    'wifimodulewrite 1 {method: "rd", BaudRate: 9600,SlaveAdd:0}',
    refresh,
  ];
  expect([steps(), isOverlayShown()]).toEqual([[...setUp, 'appport 1 {"IP": [10,0,0,7], "PORT": P}'], false]);
  emit('refDianYuanParam');
  expect([steps(), isOverlayShown()]).toEqual([[...setUp, refresh], false]);

  // After an outage the extra refresh goes out under the cover, and not twice within five seconds.
  reportOnline();
  for (const [extra, toast] of [
    [[refresh], undefined],
    [[], 'Refresh interval is more than 5 seconds'],
  ] as const) {
    broker.isUp = false;
    vi.spyOn(mqttClient, 'connect').mockImplementationOnce(() =>
      Promise.resolve().then(() => void (broker.isUp = true)),
    );
    emit('refDianYuanParam');
    await pass(0);
    expect([steps(), isOverlayShown(), takeToast()]).toEqual([[...setUp, ...extra], true, toast]);
  }
});

test.each([
  [{}, {}, null, 'refSheBeiFenLei', 'SheBeiCaoZuoIndexDianYuanCaoZuo02Screen', null],
  [{ addr: 0 }, { deviceAddress: 3 }, 3, 'refChuMoPingLieBiao', 'SheBeiCaoZuoIndexDianYuanCaoZuoChuMoPing', 0],
  [{ addr: 7 }, { deviceAddress: 3 }, 7, 'refChuMoPingLieBiao', 'SheBeiCaoZuoIndexDianYuanCaoZuoChuMoPing', 7],
] as const)('the second generation, given %j and %j', async (params, record, addr, event, route, addValue) => {
  open(SecondGenerationSupply, params, record);
  await pass(0);
  const find = `{"method":"find","add":${addr},"time":T}`;
  expect(steps()).toEqual([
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
  deliverStatus(statusArray({ 39: addr ?? 1 }));
  navigation.params.navigateCaoZuoPress!();
  const given = {
    addr,
    addValue,
    guJianVersion: '1.2.3',
    chanPinXingHao: 12_010,
    chanPinGuJianVersion: 109,
    connType: 1,
    connStat: 2,
    socket: null,
    targetAddress: 'A4:CF:12:34:56:7D',
  };
  expect(navigation.openedRoutes).toMatchObject([[route, given]]);
  emit('refDianYuanParam');
  expect([steps(), isOverlayShown()]).toEqual([[`APPWT 1 ${find}`], true]);
  deliverStatus(statusArray({ 39: addr ?? 1 }));
  expect(navigation.openedRoutes[0]![1]).toHaveProperty('daoChuData.length', 2);

  await pass(500);
  radio.advertise('near', 'velmorax-7b');
  await pass(1600);
  expect(radio.writes.map(([, text]) => withoutTime(text))).toEqual([
    '{"method":"AutoRsp","param":1}',
    find,
    `{"method":"AutoRsp","param":1,"add":${addr},"time":T}`,
  ]);

  const events: string[] = [];
  const listening = (['refSheBeiFenLei', 'refChuMoPingLieBiao'] as const).map(name =>
    addListener(name, () => events.push(name)),
  );
  screen.unmount();
  listening.forEach(one => one.remove());
  await pass(0);
  expect([events, vi.getTimerCount(), radio.links.size, network.sockets.size]).toEqual([[event], 0, 0, 0]);
});

describe.each([
  ['classic', ClassicSupply],
  ['second', SecondGenerationSupply],
] as const)('%s', (generation, Class) => {
  const classic = generation === 'classic';
  beforeEach(async () => {
    open<SupplyScreen>(Class);
    await pass(0);
    reportOnline();
    steps();
  });

  const answerDialog = (id: string, no: string, yes: string) => () => {
    for (const button of [no, yes]) {
      tap(id);
      answer(button);
    }
  };
  const enterValue = (name: 'V-SET' | 'S-OWH', text: string, unit?: string) => () => {
    screen.edit(name);
    screen.keypad.handleConfirm(text, unit);
  };
  // Method and value; what was reported; what the user does; whether the classic text has its keys in quotes.
  test.each<[string, number, Record<number, number>, () => void, 'quoted'?]>([
    ['ONOFF', 1, {}, () => tap('output')],
    ['ONOFF', 0, { 16: 2 }, () => tap('output')],
    ['DEVICE', 1, { 34: 2, 16: 1 }, answerDialog('output', 'Cancel', 'Ok')],
    ['PROTECT', 0, { 15: 20 }, answerDialog('alarm', 'Cancel', 'Confirm')],
    ['BUZZER', 0, { 18: 1 }, () => tap('buzzer')],
    ['LOCK', 0, { 14: 2 }, () => tap('lock'), 'quoted'],
    ['F-C', 1, {}, () => tap('probe')],
    ['S-INI', 0, { 31: 2 }, () => screen.toggle('S-INI')],
    ['clearTime', 0, {}, answerDialog('hours', 'Cancel', 'ok'), 'quoted'],
    ['clearAh', 0, {}, answerDialog('capacity', 'Cancel', 'ok'), 'quoted'],
    ['clearWh', 0, {}, answerDialog('energy', 'Cancel', 'ok'), 'quoted'],
    ['EXTRACT-M', 0, {}, () => [tap('EXTRACT-M'), screen.confirmSlider()]],
    ['V-SET', -100, {}, enterValue('V-SET', '-1')],
    ['S-OWH', 20_000, { 32: 24_577 }, enterValue('S-OWH', '2', 'KWh')],
  ])('sends %s %i', (method, value, values, act, quoted) => {
    deliverStatus(statusArray(values));
    act();
    const text = !classic
      ? `APPWT 1 {"method":"${method}","param":${value},"add":null,"time":T}`
      : quoted
        ? `PowerWrite 1 {"method":"${method}","param":${value},"time":T}`
        : `PowerWrite 1 {method: "${method}", param: ${value}, "time":T}`;
    expect([steps(), isOverlayShown()]).toEqual([[text], true]);
  });

  test('shows what was reported; what is unknown reads "--" and sends nothing', () => {
    const nothing = classic
      ? '-- -- -- -- -- --V --m -- M-- -- -- --:--:-- --Ah --Wh'
      : '-- -- -- -- -- --V solar ai M-- -- -- --:--:-- --Ah --Wh';
    expect([shownTexts(), screen.hasProbeLimit]).toEqual([nothing, !classic]);
    allCells().forEach(cell => cell.onPress?.());
    screen.edit('V-SET');
    expect([steps(), alerts.length, screen.keypad.state.request, screen.state.slider]).toEqual([
      [],
      0,
      undefined,
      undefined,
    ]);

    deliverStatus(
      statusArray({ 6: 1, 7: 5, 8: 9, 10: 8888, 11: 1, 13: 500, 15: 13, 16: 1, 17: 1, 18: 2, 32: 24_577, 40: 2 }),
    );
    const shown = classic
      ? 'ON BTF CC noBuzzer unlocked 24.00V 3m 0 M4 0.0ºF --ºF 1:5:9 0.000Ah 0.00Wh'
      : 'ON batteryCharging BTF noBuzzer unlocked 24.00V solar ai M4 0.0ºF --ºF 1:5:9 0.000Ah 0.00Wh';
    expect([shownTexts(), screen.currentSetpointText]).toEqual([shown, classic ? '05.00' : '5.00']);
    for (const param of [undefined, 'open', { 0: 1 }]) {
      screen.busy.caoZuoZhongEnable();
      deliverStatus(param);
      expect([shownTexts(), isOverlayShown()]).toEqual([shown, false]);
    }
    deliverStatus(['x', null, {}, [1], 1e300]);
    for (const id of ['output', 'lock', 'buzzer', 'probe']) tap(id);
    // An array that ends before the battery's position stands for a full one.
    const broken = classic ? nothing : nothing.replace('-- --', '-- batteryFull');
    expect([shownTexts(), screen.hasProbeLimit, recordedVoltages(), steps()]).toEqual([broken, false, '12.00', []]);
  });

  test('a report without ERR alerts once a visit, and is shown', () => {
    deliverStatus(statusArray());
    expect(alerts).toHaveLength(0);
    deliverStatus(statusArray({ 0: 500 }), {});
    deliverStatus(statusArray({ 0: 600 }), { ERR: 1 });
    expect([alerts.map(({ message }) => message.slice(0, 6)), recordedVoltages()]).toEqual([
      ['Modbus'],
      '12.00 5.00 6.00',
    ]);
  });

  test('a typed value stays on show when no answer comes; each order has ten seconds of its own', async () => {
    deliverStatus(statusArray());
    tap('output');
    deliverStatus(statusArray());
    await pass(9000);
    enterValue('V-SET', '12.34')();
    await pass(9999);
    expect([isOverlayShown(), takeToast()]).toEqual([true, undefined]);
    await pass(1);
    expect([screen.state.supply['V-SET'], isOverlayShown(), takeToast()]).toEqual([1234, false, 'Operation timeout']);
    broker.deliver(`returnupdate${mac}`, '{update:5}');
    expect(takeToast()).toBe('upgrade fails, error code: 5');
  });

  test('a quick second tap means the opposite of the first, though an older report came between', async () => {
    deliverStatus(statusArray());
    const tapOutput = () => {
      tap('output');
      deliverStatus(statusArray());
      return [
        isOverlayShown(),
        shownTexts().split(' ')[0],
        ...steps().flatMap(step => /ONOFF.*?(\d)/.exec(step)?.[1] ?? []),
      ];
    };
    expect([tapOutput(), tapOutput(), tapOutput()]).toEqual([
      [false, 'ON', '1'],
      [false, 'OFF', '0'],
      [false, 'ON', '1'],
    ]);
    deliverStatus(statusArray({ 15: 2 }));
    expect(shownTexts()).toMatch(/^OFF/);
    deliverStatus(statusArray({ 16: 1 }));
    Object.assign(broker, { isUp: false, isReachable: false });
    tap('output');
    expect(shownTexts()).toMatch(/^OFF/);
    await pass(0);
    expect(shownTexts()).toMatch(/^ON/);
  });

  test('a command during an outage goes out once or never', async () => {
    deliverStatus(statusArray());
    for (const reachable of [false, true]) {
      Object.assign(broker, { isUp: false, isReachable: reachable });
      tap(reachable ? 'lock' : 'output');
      await pass(11_000);
    }
    expect(steps().flatMap(step => /ONOFF|LOCK/.exec(step) ?? [])).toEqual(['LOCK']);
  });

  test('rate and address: no hole is sent, and none wipes what is known', () => {
    const rate = 'APPWT 1 {"method":"BaudRate","param":19200,"add":null,"time":T}';
    screen.selectBaudRate(19_200);
    expect(steps()).toEqual([classic ? 'wifimodulewrite 1 {method: "rd", BaudRate: 9600,SlaveAdd:0}' : rate]);
    if (classic) broker.deliver(`wifimodulereturn${mac}`, '{BaudRate:19200,SlaveAdd:2}');
    else deliverStatus(statusArray({ 38: 19_200 }));
    expect(isOverlayShown()).toBe(false);
    broker.deliver(`wifimodulereturn${mac}`, '{ali:[5,1]}');
    deliverStatus(statusArray().slice(0, 36));
    screen.editAddress();
    screen.keypad.handleConfirm('0');
    expect(steps()).toEqual(
      classic
        ? ['wifimodulewrite 1 {method: "wr", BaudRate: 19200, SlaveAdd: 0}']
        : [rate, 'APPWT 1 {"method":"SlaveAdd","param":0,"add":null,"time":T}'],
    );
  });

  test('a rate that never left does not go out with the next address', async () => {
    if (classic) broker.deliver(`wifimodulereturn${mac}`, '{BaudRate:19200,SlaveAdd:2}');
    deliverStatus(statusArray({ 38: 19_200, 39: 2 }));
    Object.assign(broker, { isUp: false, isReachable: false });
    screen.selectBaudRate(9600);
    await pass(0);
    expect(screen.state.boTeLv).toBe(19_200);
    Object.assign(broker, { isUp: true, isReachable: true });
    steps();
    screen.editAddress();
    screen.keypad.handleConfirm('5');
    expect(steps().join()).toMatch(/19200.*5/);
  });

  test('an address that the supply has missed goes back, though its readings lower the cover', async () => {
    const reportBusSettings = () => {
      if (classic) broker.deliver(`wifimodulereturn${mac}`, '{BaudRate:9600,SlaveAdd:2}');
      deliverStatus(statusArray({ 38: 9600, 39: 2 }));
    };
    reportBusSettings();
    returnPort();
    network.deliver(report(statusArray()));
    screen.editAddress();
    screen.keypad.handleConfirm('5');
    steps();
    network.deliver(report(statusArray({ 38: 9600, 39: 2 })));
    deliverStatus(statusArray());
    await pass(10_000);
    if (steps().some(step => step.startsWith('wifimodulewrite 1 {method: "rd"'))) reportBusSettings();
    expect(screen.state.sheBeiDiZhi).toBe(2);
  });

  test('one array is one row while two ways deliver, and the broker feeds again after the LAN', async () => {
    const folder = mockFiles();
    returnPort();
    for (const param of [statusArray(), statusArray({ 0: 1300, 32: 24_577 })]) {
      deliverStatus(param);
      network.deliver(report(param));
      await pass(1000);
    }
    screen.busy.caoZuoZhongEnable();
    network.deliver(report(undefined));
    expect(isOverlayShown()).toBe(classic);
    await pass(15_000);
    deliverStatus(statusArray({ 0: 5, 2: 'x' }));
    await screen.daoChuShuJu();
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

test('classic: a slider keeps its abandoned value until another edit; offline, toasts are lost', async () => {
  open(ClassicSupply);
  deliverStatus(statusArray());
  await pass(0);
  steps();
  const confirmSlider = () => {
    tap('SLEEP');
    const shown = screen.sliderValue;
    screen.confirmSlider();
    return [shown, ...steps()];
  };
  expect(confirmSlider()).toEqual([3]);
  tap('SLEEP');
  screen.moveSlider(5);
  screen.state.slider = undefined;
  expect(confirmSlider()).toEqual([5, 'PowerWrite 1 {method: "SLEEP", param: 5, "time":T}']);
  screen.edit('S-OVP');
  screen.keypad.handleConfirm('');
  expect([confirmSlider(), takeToast()]).toEqual([[3], undefined]);
});

test('second generation: the LAN fills no bus row, and its first Modbus error leads back to the broker', async () => {
  const second = open(SecondGenerationSupply);
  await pass(0);
  broker.deliver(`PROWT${mac}`, '{method:"AiStatus",param:[3]}');
  returnPort();
  network.deliver(report(statusArray({ 32: 24_577 })));
  broker.deliver(`PROWT${mac}`, '{method:"AiStatus",param:[0]}');
  expect([second.tiles.find(({ id }) => id === 'ai')?.isAnimated, second.state.boTeLv]).toEqual([true, undefined]);
  tap('ai');
  network.deliver(report(statusArray(), { ERR: 1 }));
  tap('battery');
  expect(navigation.openedRoutes).toMatchObject([
    [
      'SheBeiCaoZuoIndexDianYuanCaoZuoAIScreen',
      { macAddress: mac, connType: 3, fixNumber: 100, bleName: 'velmorax-7b' },
    ],
    ['SheBeiCaoZuoIndexDianYuanCaoZuoDianChiScreen', { connType: 1, powerReadParam: statusArray() }],
  ]);
});

test('second generation: on Bluetooth, rate and address still wait for the broker', async () => {
  open(SecondGenerationSupply);
  await pass(500);
  radio.advertise('near', 'velmorax-7b');
  await pass(2000);
  radio.sendNotification('near', report(statusArray()));
  for (const reachable of [false, true]) {
    Object.assign(broker, { isUp: false, isReachable: reachable });
    screen.selectBaudRate(reachable ? 4800 : 2400);
    await pass(0);
  }
  expect(radio.writes.slice(3).map(([, text]) => /"\w+","param":\d+/.exec(text)?.[0])).toEqual([
    '"BaudRate","param":4800',
    '"SlaveAdd","param":1',
  ]);
});

test("behind a master, another slave's status is passed over, and the own one asked for when no other comes", async () => {
  open(SecondGenerationSupply, { addr: 2 });
  await pass(0);
  steps();
  const big = { 13: 800, 32: 24_577 };
  deliverStatus(statusArray({ 39: 7 }));
  expect([screen.state.powerReadParam, isOverlayShown()]).toEqual([undefined, true]);
  deliverStatus(statusArray({ ...big, 39: 2 }));
  screen.edit('I-SET');
  deliverStatus(statusArray({ 39: 7 }));
  screen.keypad.handleConfirm('1.5');
  screen.selectBaudRate(19_200);
  const commands = ['I-SET","param":150', 'BaudRate","param":19200', 'SlaveAdd","param":2'];
  expect(steps()).toEqual(commands.map(order => `APPWT 1 {"method":"${order},"add":2,"time":T}`));

  for (const [slave, asks] of [
    [7, 0],
    [2, 0],
    [7, 0],
    [7, 1],
    [7, 0],
  ] as const) {
    await pass(4000);
    deliverStatus(statusArray({ ...big, 39: slave }));
    expect(steps()).toEqual(Array(asks).fill('APPWT 1 {"method":"find","add":2,"time":T}'));
  }

  screen.editAddress();
  screen.keypad.handleConfirm('5');
  deliverStatus(statusArray({ ...big, 39: 2 }));
  expect(isOverlayShown()).toBe(true);
  deliverStatus(statusArray({ ...big, 0: 500, 39: 5 }));
  expect([screen.state.sheBeiDiZhi, screen.state.supply.voltage, isOverlayShown()]).toEqual([5, 500, false]);

  // Its master refuses the next one.
  screen.editAddress();
  screen.keypad.handleConfirm('6');
  const isCovered = ['rate', 'address'].map(() => (deliverStatus(statusArray({ ...big, 39: 5 })), isOverlayShown()));
  expect([screen.state.sheBeiDiZhi, ...isCovered]).toEqual([5, true, false]);

  // From now on it is reached there. Where another supply is, none can go.
  steps();
  screen.editAddress();
  screen.keypad.handleConfirm('7');
  deliverStatus(statusArray({ ...big, 0: 700, 39: 7 }));
  deliverStatus(statusArray({ ...big, 39: 5 }));
  tap('lock');
  expect([screen.state.sheBeiDiZhi, ...steps().map(step => /"\w+","param":\d+,"add":\d/.exec(step)?.[0])]).toEqual([
    5,
    ...['BaudRate","param":9600', 'SlaveAdd","param":7', 'LOCK","param":1'].map(order => `"${order},"add":5`),
  ]);
  screen.unmount();

  // Its record keeps the address that it had then.
  open(SecondGenerationSupply, {}, { deviceAddress: 3 });
  deliverStatus(statusArray({ 39: 5 }));
  expect(screen.state.sheBeiDiZhi).toBe(5);
});

test("the clock's button belongs to one product, and not to a master's slave", () => {
  const display = { productBusinessId: settings.products.displayPowerSupplyProductId };
  const hasWeatherButton = (params: object, record: object) => {
    const { hasWeather } = open(SecondGenerationSupply, params, record);
    screen.unmount();
    return hasWeather;
  };
  expect([
    hasWeatherButton({}, display),
    hasWeatherButton({ fromQunKong: true }, display),
    hasWeatherButton({}, {}),
  ]).toEqual([true, false, false]);
});

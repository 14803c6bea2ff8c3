import { beforeEach, describe, expect, test, vi } from 'vitest';

import { addListener, emit } from '../../shell/events';
import { speak } from '../../shell/i18n';
import { TemperatureLogDb } from '../../shell/temperatureLog';
import { brokerSteps, openDevicePage, openScreen, testBackEnd, testBroker, toasted } from '../../testing/desk';
import { testLan } from '../../testing/radios';
import type { DeviceRecord } from '../record';
import { MultiChannel } from './multi/MultiChannel';
import type { Panel } from './panel/Panel';
import type { ValueName } from './panel/values';
import { IndexWenDuZDLK8, type RegulatorParams } from './single/IndexWenDuZDLK8';
import { channelOf, type ListName, singleStatusOf } from './status';

const mac = 'A4:C1:38:00:00:1D';
const time = 1_700_000_000;

/** One state, as each of the two devices writes it. */
// prettier-ignore
const values = {
  output: 0, mode: 0, power: 1, reading: 21.25, unit: 'C', direction: 0, first: 20, second: 1.5, kind: 1,
  delayOn: 0, delay: 30, fault: 0, work: 1, powerOn: 2, inching: 1, keepTime: 15, shutdown: 0, all: 1,
  ai: [], lop: [],
};
type Changes = Partial<Record<keyof typeof values, unknown>>;

function pushOf(changes?: Changes) {
  const v = { ...values, ...changes };
  // prettier-ignore
  const param = [v.output, v.mode, v.power, v.reading, v.unit, v.direction, v.first, v.second, -0.5, v.delayOn, v.delay, 1, 30, 0, 5, v.fault, 0, 0, v.shutdown, v.kind, v.work, v.powerOn, v.inching, v.keepTime];
  return { method: 'tm_return', MAC: mac, param, ai: v.ai, lop: v.lop };
}

function arrayOf(changes?: Changes) {
  const v = { ...values, ...changes };
  // prettier-ignore
  return [v.reading, v.unit, v.output, v.mode, v.first, v.second, v.direction, v.power, v.fault, 9, v.kind, v.work, 9, v.delayOn, v.delay, v.powerOn, v.inching, v.keepTime, { lop: [[[4, 20], [5, 20]], v.lop], ai: [[[1, 10], [2, 10], [3, 10]], v.ai] }];
}

const program = (seconds: unknown, paused: unknown = 0) => ({ ai: [0, 'P1', seconds, 3, 20, 30, paused, 0, 1] });

let broker: ReturnType<typeof testBroker>;
let network: ReturnType<typeof testLan>;
let backEnd: ReturnType<typeof testBackEnd>;
beforeEach(() => {
  vi.useFakeTimers({ now: time * 1000 + 250 });
  speak('en');
  toasted();
  [broker, network, backEnd] = [testBroker(), testLan(), testBackEnd({ '/api/device/getAllDingShi': { result: [] } })];
  vi.spyOn(TemperatureLogDb, 'queryTemperatureByRange').mockReturnValue(new Promise(() => undefined));
});

const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const say = (report: object) => broker.say(`PROWT${mac}`, JSON.stringify(report));
const sent = () => brokerSteps(mac).filter(step => !step.startsWith('appport'));
const command = (method: string, param: string) => `APPWT 1 {"method":"${method}","param":${param},"time":${time}}`;
const askCounts = (of = mac) => `0 {"method":"rAiTotal","param":[1],"MAC":"${of}","time":${time}}`;

const child = { businessId: 'c1', macAddress: `${mac}_1`, nickName: 'Bed', controllerURL: 'Own' } as DeviceRecord;
const openSingle = () => openDevicePage(IndexWenDuZDLK8, { macAddress: mac });
const openMulti = () => openDevicePage(MultiChannel, { macAddress: mac, childDevices: [child] });
const front = (changes?: Changes) =>
  say({ method: 'front', info: [changes?.all ?? 1, 1, 0], param: [arrayOf(), arrayOf(changes)] });

/** A screen whose device has reported, with nothing sent since. The card is the second channel's. */
const hosts = {
  single(changes?: Changes) {
    const screen = openSingle();
    const report = (next?: Changes) => say(pushOf(next));
    report(changes);
    sent();
    return { screen, panel: screen.panel, report };
  },
  card(changes?: Changes) {
    const screen = openMulti();
    front(changes);
    sent();
    return { screen, panel: screen.channels[1]!, report: front };
  },
};

const enter = (name: ValueName, text: string) => (panel: Panel) => {
  panel.edit(name, 1);
  panel.plan.keypad.handleConfirm(text);
};
const keep = (text?: string) => (panel: Panel) => {
  panel.inching.open();
  sent();
  if (text !== undefined) panel.inching.type(text);
  panel.inching.jiDianQiZiSuoUpdate();
};

describe('both readers', () => {
  const { shutdown: _shutdown, all: _all, ai: _ai, lop: _lop, ...plain } = values;
  const distinct = { output: 11, mode: 12, power: 13, direction: 14, delayOn: 15, fault: 16, work: 17, inching: 18 };
  test.each<[Changes, object]>([
    [distinct, { ...plain, ...distinct, reading: '21.25', program: undefined, loop: undefined }],
    [
      { mode: '2', first: '25.0', reading: '-0.50', unit: '%' },
      { mode: 2, first: 25, reading: '-0.50', unit: '%' },
    ],
    [
      { reading: 'NaN', first: 'x', unit: [], mode: null, ai: 'x', lop: {} },
      { reading: undefined, first: NaN, unit: undefined, mode: NaN, program: undefined, loop: undefined },
    ],
    [
      { ai: [0, 'Germination, step 2', '125', 3, 20, 30.5, 1, 0, '4'], lop: ['ON', 60] },
      {
        program: { name: 'Germination, step 2', cycles: '3', start: '20', stop: '30.5', isPaused: true, waits: true },
        programSeconds: 125,
        loop: { name: 'ON', cycles: '--' },
        loopSeconds: 60,
      },
    ],
  ])('%j', (changes, record) => {
    expect(singleStatusOf(pushOf(changes))).toMatchObject(record);
    expect(channelOf(arrayOf(changes)).status).toMatchObject(record);
  });
});

describe('the panel', () => {
  const alarm = 'In alarm or emergency stop state, the relay cannot be operated';
  const off = 'Cannot operate when powered off';
  /** What goes out as "method value", or the toast, or nothing: on the single screen, and on a card where that differs. */
  // prettier-ignore
  const samples: [Changes, (panel: Panel) => void, string, string?][] = [
    [{ power: 0, fault: 2 }, panel => panel.setMode(2), 'oprate 2'],
    [{}, panel => panel.switchRelay(), 'relay 1'],
    [{ output: '1', shutdown: 1 }, panel => panel.switchRelay(), 'relay 0'],
    [{ fault: 2 }, panel => panel.switchRelay(), 'relay 1', alarm],
    [{ fault: 3, shutdown: 1, power: 0 }, panel => panel.switchRelay(), alarm],
    [{ power: 0 }, panel => panel.switchRelay(), off],
    [{ all: 0 }, panel => panel.switchRelay(), 'relay 1', off],
    [{ kind: 7 }, panel => panel.switchDirection(), 'mode 1'],
    [{ kind: 0 }, panel => panel.switchDirection(), '', 'mode 1'],
    [{ kind: 2 }, panel => panel.switchDirection(), '', 'mode 1'],
    [{ kind: 2, direction: 1 }, panel => panel.switchDirection(), 'mode 0'],
    [{}, panel => panel.switchDelay(), 'sw_dly 1'],
    [{ delayOn: 1 }, panel => panel.switchDelay(), 'sw_dly 0'],
    [{}, panel => panel.setPowerOn(0), 'poweron 0'],
    [{}, enter('first', '25.0'), 'stemp 25.0'],
    [{}, enter('second', '-5.'), 'btemp -5'],
    [{}, enter('delay', '9999'), 'delay 9999'],
    [{}, enter('first', '-'), 'Cannot be empty'],
    [program(9), panel => panel.pauseProgram(), 'AiPause [1]', 'AiPause 1'],
    [program(9, 1), panel => panel.pauseProgram(), 'AiPause [0]', 'AiPause 0'],
    [program(9, '1'), panel => panel.pauseProgram(), 'AiPause [1]', 'AiPause 0'],
    [program(9), panel => panel.stopProgram(), 'AiStop [1]', 'AiStop 1'],
    [{}, panel => [panel.pauseProgram(), panel.stopProgram()], ''],
    [{}, panel => panel.stopLoop(), 'CircleStop [1]', 'CircleStop 1'],
    [{}, panel => panel.inching.jiDianQiZiSuoKaiGuan(false), 'insh_sw 0'],
    [{ inching: 0 }, keep(), 'insh_time 15'],
    [{}, keep('2.55'), 'insh_time 25'],
    [{}, keep('.29'), 'insh_time 2'],
    [{}, keep(''), 'insh_time 0'],
    [{}, keep('-1.5'), 'insh_time 0'],
    [{ keepTime: null }, keep(), ''],
    [{ inching: null }, keep('1'), ''],
  ];

  test.each(
    samples.flatMap(([changes, act, single, card = single]) => [
      ['single', single, changes, act] as const,
      ['card', card, changes, act] as const,
    ]),
  )('%s: "%s" in %j', (host, outcome, changes, act) => {
    const { screen, panel } = hosts[host](changes);
    act(panel);
    const [, method, value] = /^(\w+) ([-\d.[\]]+)$/.exec(outcome) ?? [];
    const param = host === 'card' ? `[1,${value}]` : value!;
    const isPlain = method?.startsWith('insh');
    const text = isPlain ? `APPWT 1 {"method":"${method}","param":${param}}` : command(method!, param);
    expect([sent(), toasted() ?? '', screen.busy.state.kaiGuanZheZhao]).toEqual(
      method ? [[text], '', !isPlain] : [[], outcome, false],
    );
  });

  test.each([
    ['single', '25.0'],
    ['card', '[1,25.0]'],
  ] as const)('%s: a command in an outage goes out once with the value of the tap, or never', async (host, param) => {
    const { panel } = hosts[host]();
    const commands = () => sent().filter(step => /stemp|btemp/.test(step));
    Object.assign(broker, { up: false, reachable: false });
    enter('second', '3')(panel);
    await pass();
    broker.reachable = true;
    enter('first', '25.0')(panel);
    await pass();
    emit('mqttChongLian');
    expect(commands()).toEqual([command('stemp', param)]);
  });

  test.each<[Changes, ValueName, number, string]>([
    [{ kind: 2 }, 'first', 20, 'Start 20.0℃ 3'],
    [{ kind: 3, unit: 'F' }, 'second', 0, 'Back 0.0℉ 3'],
    [{ kind: 4, unit: 'K' }, 'second', NaN, '-- % 3'],
    [{}, 'delay', 0, 'Delay 0s 4'],
  ])('in %j the keypad of %s opens on %d as "%s"', (changes, name, value, shown) => {
    const { panel } = hosts.card(changes);
    panel.edit(name, value);
    const row = panel.plan.keypad.state.row!;
    expect(`${row.title} ${row.value}${row.unit} ${row.maxIntegerDigits}`).toBe(shown);
  });

  test.each([
    ['single', ['00:02:03', '00:02:05', '00:01:58', '00:01:58', '00:01:30', '00:01:28', undefined, undefined]],
    ['card', ['00:02:03', '00:02:03', '00:01:58', '00:00:00', '00:01:30', '00:01:28', '00:00:00', undefined]],
  ] as const)('%s: the time of a program follows its reports', async (host, texts) => {
    const { panel, report } = hosts[host]();
    const steps = [
      program(125),
      program(125),
      program(120),
      program(0),
      program(90, '1'),
      program(90),
      program('x'),
      {},
    ];
    const seen = [];
    for (const [n, changes] of steps.entries()) {
      report(changes);
      await pass(n === 1 ? 0 : 2000);
      seen.push(panel.programTime.text);
    }
    expect(seen).toEqual(texts);
  });

  test('a loop counts down until its screen closes', async () => {
    const { screen, panel } = hosts.card({ lop: ['ON', 61, 2] });
    await pass(2000);
    screen.end();
    await pass(2000);
    expect(panel.loopTime.text).toBe('00:00:59');
  });

  test.each([
    ['single', '4.0', '4.0', '{"method":"insh_time","param":40}'],
    ['card', '2', '7', '{"method":"insh_time","param":[1,70]}'],
  ] as const)('%s: the keep time after a report, and after the switch', (host, reported, switched, text) => {
    const { panel, report } = hosts[host]({ keepTime: 20 });
    const { inching } = panel;
    inching.open();
    report({ keepTime: 40 });
    expect(inching.text).toBe(reported);
    inching.type('07');
    inching.jiDianQiZiSuoKaiGuan(false);
    expect([inching.state.isOn, inching.text]).toEqual([false, switched]);
    inching.jiDianQiZiSuoUpdate();
    expect(sent().at(-1)).toBe(`APPWT 1 ${text}`);
  });

  test.each<[ListName, string, object, number, number]>([
    ['timers', 'DingShiList', {}, 5, 4],
    ['loops', 'XunHuanList', {}, 6, 5],
    ['sequences', 'AIXuLie', { isOFF: true }, 4, 1],
    ['curves', 'ScanList', { isOFF: true }, 4, 2],
    ['intervals', 'AreaList', { isOFF: true }, 4, 3],
  ])('the tile of %s opens its list', async (list, route, more, single, card) => {
    for (const [host, macAddress, wenDuParam, current] of [
      ['single', mac, pushOf({ power: 0 }).param, single],
      ['card', `${mac}_2`, arrayOf({ power: 0 }), card],
    ] as const) {
      const { screen, panel } = hosts[host]({ power: 0 });
      say({ method: 'rAiTotal', param: [1, 2, 3, 4, 5, 6].map(n => [n, 20]) });
      await pass();
      panel.openList(list);
      const count = { current, total: host === 'card' && 'isOFF' in more ? 10 : 20 };
      expect(screen.place.opened).toEqual([
        [
          `SheBeiCaoZuoIndexWenDuCaoZuo${route}Screen`,
          { macAddress, wenDuParam, fixNumber: 1, count, unit: 'C', ...more },
        ],
      ]);
    }
  });
});

describe('the single screen', () => {
  test.each([
    [mac, '', ['refSheBeiFenLei', 'refDuoLuGaiLanParam']],
    [`${mac}_2`, '_2', ['refDuoLuGaiLanParam']],
  ])('opens, asks for the counts when it is in front again, and closes as %s', (macAddress, ch, events) => {
    const shebeiValue = { ...child, macAddress };
    const screen = openScreen<IndexWenDuZDLK8, RegulatorParams>(IndexWenDuZDLK8, { shebeiValue, isDuoLu: ch !== '' });
    expect(sent()).toEqual([
      '+returnisonline 0',
      ...['PROWT', 'returnport', 'ClientProducerToServer'].map(verb => `+${verb}${ch} 0`),
      `APPWT${ch} 1 {"method":"find","param":"","time":${time}}`,
      `findport${ch} 1 {method:"find",mac:"${macAddress}",commandContent:""}`,
      `APPWT${ch} ${askCounts(macAddress)}`,
    ]);
    broker.say(`returnisonline${mac}`, '{"isOnLine":true,"version":"V1.3.3"}');
    screen.params.navigateCaoZuoPress!();
    expect(screen.place.opened).toMatchObject([
      [
        'SheBeiCaoZuoIndexWenDuZDLK8CaoZuoScreen',
        { macAddress, zaiXian: true, guJianVersion: 'V1.3.3', wenDuParam: [], chanPinXingHao: null, isDuoLu: !!ch },
      ],
    ]);
    screen.place.cover(true);
    screen.place.cover(false);
    expect(sent()).toEqual([`APPWT${ch} ${askCounts(macAddress)}`]);
    const heard: string[] = [];
    const listeners = (['refSheBeiFenLei', 'refDuoLuGaiLanParam'] as const).map(name =>
      addListener(name, () => heard.push(name)),
    );
    screen.end();
    listeners.forEach(listener => listener.remove());
    expect(heard).toEqual(events);
  });

  test('sends only what is the user’s own choice until the device has reported', () => {
    const screen = openSingle();
    const useAll = () => {
      for (const name of ['shutdown', 'lowOn', 'highOn'] as const) screen.flip(name);
      screen.offset.confirm();
      screen.setPower(0);
      enter('low', '-2')(screen.panel);
      enter('high', '40.5')(screen.panel);
      return sent();
    };
    const own = [command('e_stop', '0'), command('ltp', '-2'), command('otp', '40.5')];
    sent();
    expect([useAll(), toasted()]).toEqual([own, 'Cannot be empty']);
    say(pushOf());
    const switches = [command('alaoff', '1'), command('sw_ltp', '1'), command('sw_otp', '0')];
    expect(useAll()).toEqual([...switches, command('fix', '-0.5'), ...own]);
  });

  test('a typed offset hides the device’s own until it is confirmed', () => {
    const { screen, report } = hosts.single();
    const { offset } = screen;
    offset.state.isShowJiaoZheng = true;
    offset.type('-');
    offset.confirm();
    expect([sent(), offset.state.isShowJiaoZheng]).toEqual([[], true]);
    offset.type('-1.25');
    report();
    offset.confirm();
    expect(sent()).toEqual([command('fix', '-1.2')]);
    report();
    expect(offset.state).toEqual({ isShowJiaoZheng: false, jiaoZhengWenDu: '-0.5' });
  });

  test('a datagram is a status, but leaves cover, inching and offset to the broker', async () => {
    const screen = openSingle();
    const { panel, busy, offset } = screen;
    await pass();
    const seen = () => [panel.status.reading, panel.programTime.text, busy.state.kaiGuanZheZhao, panel.inching.text];
    screen.setPower(1);
    network.say(JSON.stringify({ ...pushOf({ reading: 5, ...program(9) }), method: 'any' }));
    network.say(JSON.stringify({ ...pushOf({ reading: 6 }), MAC: 'another' }));
    network.say(JSON.stringify({ MAC: mac, param: 'x' }));
    say({ method: 'tm_return' });
    expect([...seen(), offset.state.jiaoZhengWenDu]).toEqual(['5', '00:00:09', true, '', '']);
    say(pushOf());
    expect(seen()).toEqual(['21.25', undefined, false, '1.5']);
    screen.end();
    expect(network.sockets.size).toBe(0);
  });

  test('the inching dialog asks the device, and an upgrade’s result is shown', () => {
    const screen = openSingle();
    sent();
    screen.panel.inching.open();
    expect(sent()).toEqual(['APPWT 1 {"method":"rself","param":"0"}']);
    screen.setPower(1);
    say({ method: 'rself', param: [1, 725] });
    expect([screen.panel.inching.text, screen.busy.state.kaiGuanZheZhao]).toEqual(['72.5', false]);
    say({ method: 'upload', param: 7 });
    expect(toasted()).toBe('upgrade fails, error code:7');
  });

  test('keeps its first counts until six have come, and two tiles wait for the loop query', async () => {
    backEnd.answers['/api/device/getAllDingShi'] = () => undefined;
    const { screen, panel } = hosts.single();
    say({ method: 'rAiTotal', param: [1, 2, 3, 4, 5].map(n => [n, 20]) });
    await pass();
    for (const list of ['loops', 'intervals', 'curves', 'timers'] as const) panel.openList(list);
    expect(toasted()).toBe('Failed to get circular information ');
    expect(screen.place.opened).toMatchObject([10, 0].map(current => [expect.anything(), { count: { current } }]));
    expect(backEnd.asked.map(({ text }) => text)).toEqual(['{userDeviceBusinessId:"b1",type:"3",fenLu:1}']);
    backEnd.answers['/api/device/getAllDingShi'] = { result: [] };
    emit('refSheBeiXunHuan');
    await pass();
    panel.openList('loops');
    expect(screen.place.opened).toHaveLength(3);
  });
});

describe('the multi-channel screen', () => {
  test('asks at its opening and when a page above has closed; its own keys go bare', () => {
    const screen = openMulti();
    emit('refDuoLuGaiLanParam');
    const setUp = ['+returnisonline 0', '+PROWT 0', command('find', '""')];
    expect(sent()).toEqual([...setUp, ...setUp]);
    front();
    screen.flip('beep');
    screen.flip('lock');
    expect(sent()).toEqual([command('beep', '0'), command('lock', '1')]);
  });

  test('is offline once that is said, until the controller speaks again', () => {
    const screen = openMulti();
    const after = (topic: string, text: string) => {
      broker.say(topic + mac, text);
      return screen.state.isOffline;
    };
    expect([after('returnisonline', '{isOnLine:false}'), after('PROWT', '{"method":"front"}')]).toEqual([true, false]);
  });

  test('any readable message lowers the cover, and only a list of channels changes them', () => {
    const { screen } = hosts.card();
    const after = (text: string) => {
      screen.flip('beep');
      broker.say(`PROWT${mac}`, text);
      return [screen.busy.state.kaiGuanZheZhao, screen.channels.length, screen.info.beep];
    };
    expect(after('{"method":')).toEqual([true, 2, 1]);
    expect(after('{"method":"setting","param":[]}')).toEqual([false, 2, 1]);
    expect(after('{"method":"front","info":[0,0,0]}')).toEqual([false, 2, 1]);
    expect(after('{"method":"front","param":[]}')).toEqual([false, 0, NaN]);
  });

  test('a channel without a record or without counts opens nothing, and one that vanishes still takes its entry', () => {
    const { screen, panel } = hosts.card();
    panel.edit('first', 20);
    say({ method: 'front', param: [null] });
    screen.keypad.handleConfirm('7');
    expect(sent()).toEqual([command('stemp', '[1,7]')]);
    screen.channels[0]!.openList('timers');
    screen.openChannel(1);
    screen.openChannel(0);
    expect([screen.nameOf(1), screen.place.opened]).toEqual([
      'Channel2',
      [['Own', { shebeiValue: child, isDuoLu: true, title: 'Bed' }]],
    ]);
  });
});

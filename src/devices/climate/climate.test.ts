import { beforeEach, describe, expect, test, vi } from 'vitest';

import { addListener } from '../../shell/events';
import { speak } from '../../shell/i18n';
import { brokerSteps, openDevicePage, testBackEnd, testBroker, testKeyboard, toasted } from '../../testing/desk';
import type { Bound, Channel } from './Channel';
import type { ClimateController } from './ClimateController';
import { IndexWenShiDu02 as Piano } from './PianoController';
import { IndexWenShiDu01 as TwoRelay } from './TwoRelayController';

const record = { macAddress: 'M1', guJianDownLoadUrl: 'http://f/w.bin' };
const notANumber = 'Must be of numeric type';
let broker: ReturnType<typeof testBroker>;
let backEnd: ReturnType<typeof testBackEnd>;
let hideKeyboard: () => void;
const steps = () => brokerSteps('M1');
const covered = (screen: ClimateController) => screen.busy.state.kaiGuanZheZhao;

beforeEach(() => {
  vi.useFakeTimers({ now: 77_000 });
  speak('en');
  broker = testBroker();
  hideKeyboard = testKeyboard();
  backEnd = testBackEnd({
    '/api/device/getAllDingShi': ({ text }) => ({ result: text?.includes('"2"}') ? [{}] : [] }),
  });
  toasted();
});

function calibrate(screen: ClimateController, channel: Channel, text?: string) {
  channel.openOffset();
  if (text !== undefined) screen.typeOffset(channel, text);
  screen.confirmOffset(channel);
}

test('the frame counts for each channel, and tells the list when it closes', async () => {
  const screen = openDevicePage(TwoRelay, record);
  await vi.waitFor(() => expect(screen.channels.map(({ schedules }) => schedules.state.yanShiGeShu)).toEqual([0, 1]));
  expect(backEnd.asked.map(({ text }) => text?.replace('userDeviceBusinessId:"b1",', ''))).toEqual([
    '{type:"3",fenLu:"1"}',
    '{type:"3",fenLu:"2"}',
    '{fenLu:"1"}',
    '{fenLu:"2"}',
    '{type:"2",fenLu:"1"}',
    '{type:"2",fenLu:"2"}',
    '{businessId:"b1"}',
  ]);
  const reload = vi.fn<() => void>();
  const listening = addListener('refSheBeiFenLei', reload);
  screen.end();
  listening.remove();
  expect(reload).toHaveBeenCalledOnce();
});

test.each<[string, 'C' | 'F', boolean, boolean]>([
  ['-10', 'C', false, false],
  ['10.5', 'C', true, true],
  ['-18', 'F', false, true],
  ['18.5', 'F', true, true],
  ['-', 'C', false, true],
  ['', 'C', false, false],
])('an offset of "%s" in %s is wrong for the temperature: %s, for the humidity: %s', (text, unit, ...wrong) => {
  const screen = openDevicePage(TwoRelay, record);
  screen.state.unit = unit;
  steps();
  for (const channel of screen.channels) {
    calibrate(screen, channel, text);
    screen.busy.answered();
  }
  expect(screen.channels.map(channel => screen.isOffsetWrong(channel))).toEqual(wrong);
  expect(steps()).toHaveLength(/\d/.test(text) ? wrong.filter(one => !one).length : 0);
});

describe('the two-relay controller', () => {
  const say = (verb: string, text: string) => broker.say(`M1/return${verb}`, text);
  const loose = (verb: string, method: string, content: string) =>
    `${verb} 1 {method: "${method}", mac: "M1", commandContent: ${content}}`;
  const json = (verb: string, method: string, content: string) =>
    `${verb} 1 {"method":"${method}","MAC":"M1","commandContent":${content}}`;
  function reporting() {
    const screen = openDevicePage(TwoRelay, record);
    say('rhtemp', '{param:[23.456,55,"1","0"]}');
    say('startendtemp', '{param:[10,30]}');
    say('startendrh', '{param:[60,45]}');
    steps();
    return screen;
  }
  const saved = (screen: TwoRelay, channel: Channel, start: string) => {
    screen.typeBound(channel, 'start', start);
    screen.save(channel);
  };
  const inched = (screen: TwoRelay, channel: Channel, reply: string) => {
    say('selflock', `{commandContent:${reply}}`);
    screen.jiDianQiZiSuoUpdate(channel);
  };

  test('its opening', () => {
    openDevicePage(TwoRelay, record);
    const own =
      'nowstatus startendrh sdstatus selflock isonline rhtemp version rhtempmodel tempunit startendtemp realtemp';
    expect(broker.subscribed).toEqual(
      [
        ...own.split(' ').map(verb => `M1/return${verb}`),
        ...['isonline', 'sdstatus', 'nowstatus', 'version'].map(verb => `return${verb}M1`),
        ...['realrh', 'jdqkg', 'update'].map(verb => `M1/return${verb}`),
      ].map(topic => [topic, 0]),
    );
    expect(broker.sent[0]?.topic).toBe('M1findisonline');
    expect(steps().slice(18)).toEqual([
      loose('findisonline', 'isOnline', '""'),
      loose('/findtempunit', 'findTempUnit', '""'),
      loose('/findrhtemp', 'findrhtemp', '"", "time":77'),
      loose('/findrhtempmodel', 'findRhTempModel', '"", "time":77'),
      loose('/findstartendtemp', 'findStartEndTemp', '""'),
      loose('/findstartendrh', 'findStartEndRh', '""'),
      loose('/findsdstatus', 'findsdstatus', '""'),
    ]);
  });

  test.each<[text: string, cover: boolean, act: (screen: TwoRelay) => void]>([
    [json('/setjdqkg', 'setJdqKg', '[1,0]'), true, s => s.kaiGuan(s.temperature)],
    [json('/setjdqkg', 'setJdqKg', '[2,1]'), true, s => s.kaiGuan(s.humidity)],
    [loose('/updatesdstatus', 'updatesdstatus', '[1,2]'), true, s => s.choosePowerOn(s.humidity, 2)],
    [
      json('/findselflock', 'findselflock', '"1"'),
      false,
      ({ inchings: [, second] }) => (second.open(), second.close()),
    ],
    [json('/setselflock', 'setselflock', '["0","0","125"]'), true, s => inched(s, s.temperature, '[0,0,125]')],
    [json('/setselflock', 'setselflock', '["1","1","59"]'), true, s => inched(s, s.humidity, '["1",1,59]')],
    [loose('/setrhtempmodel', 'setRhTempModel', '"Z"'), false, s => s.sheZhiMoShi(true)],
    [loose('/setrhtempmodel', 'setRhTempModel', '"S"'), false, s => s.sheZhiMoShi(false)],
    [loose('/settempunit', 'setTempUnit', '"F"'), true, s => s.chooseUnit('F')],
    [loose('/setstartendtemp', 'setStartEndTemp', '[-40.000000,30.000000]'), true, s => saved(s, s.temperature, '-45')],
    [loose('/setstartendtemp', 'setStartEndTemp', '[0.000000,30.000000]'), true, s => saved(s, s.temperature, '')],
    [
      loose('/setstartendtemp', 'setStartEndTemp', '[25.277778,30.000000]'),
      true,
      s => (say('tempunit', '{unit:"F"}'), saved(s, s.temperature, '77.5')),
    ],
    [loose('/setstartendrh', 'setStartEndRh', '[55.5,45]'), true, s => saved(s, s.humidity, '-55.55')],
    [loose('/setstartendrh', 'setStartEndRh', '[100,45]'), true, s => saved(s, s.humidity, '150')],
    [loose('/setrealtemp', 'setRealTemp', '-5.0'), true, s => calibrate(s, s.temperature, '-5.0')],
    [loose('/setrealrh', 'setRealRh', '2'), true, s => calibrate(s, s.humidity, '2.')],
    [
      'ServerProducerToClient 1 {"method":"update","MAC":"M1","codeurl":"http://f/w.bin"}',
      true,
      // The second one begins when the first is over.
      s => (s.upgrade.end('done'), s.guJianShengJi()),
    ],
  ])('%s, also once after an outage', async (text, cover, act) => {
    const screen = reporting();
    act(screen);
    expect([steps(), covered(screen)]).toEqual([[text], cover]);
    const another = reporting();
    broker.up = false;
    act(another);
    await vi.advanceTimersByTimeAsync(1);
    expect(steps().filter(step => step === text)).toHaveLength(1);
  });

  test.each<[verb: string, text: string, seen: (screen: TwoRelay) => unknown, expected: unknown, lowers: boolean]>([
    ['isonline', '{isOnLine:1}', s => s.state.zaiXian, true, false],
    ['rhtempmodel', '{model:"Z"}', s => s.mode, 'automatic', false],
    ['version', '{version:"V2"}', s => s.state.guJianVersion, 'V2', false],
    [
      'tempunit',
      '{unit:"F"}',
      s => [s.temperature.state.reading, s.temperature.range.shown.end],
      ['74.3', '86.0'],
      true,
    ],
    ['tempunit', '{}', s => s.state.unit, undefined, false],
    ['rhtemp', '{param:[1,2,0,1]}', s => s.channels.map(c => c.state.work.text), ['SC1000224', 'SC1000228'], true],
    ['rhtemp', '{param:["warm",null]}', s => s.channels.map(c => c.state.reading), ['23.5', '55'], true],
    ['rhtemp', '{}', s => s.temperature.state.kaiGuan, true, false],
    ['startendtemp', '{param:["30",20]}', s => s.temperature.state.work.text, 'SC1000225', true],
    ['startendtemp', '{param:[20,20]}', s => s.temperature.state.work.text, 'SC1000259', true],
    [
      'startendrh',
      '{param:[40]}',
      s => [s.humidity.range.shown.end, s.humidity.state.work.text],
      ['45.0', 'SC1000227'],
      true,
    ],
    ['realtemp', '{param:2}', s => s.temperature.offset.shown.text, '2', true],
    ['realrh', '{param:2}', s => s.humidity.offset.shown.text, '2.0', true],
    ['jdqkg', '{param:[7,1]}', s => s.channels.map(c => c.state.kaiGuan), [true, true], true],
    ['update', '{update:5}', toasted, 'upgrade fails, error code: 5', true],
    ['sdstatus', '{commandContent:[2,0]}', s => s.channels.map(c => c.state.shangDianType), [2, 0], true],
    [
      'sdstatus',
      '{state:1}',
      s => [s.temperature.state.shangDianStatus, s.temperature.state.shangDianType],
      [1, undefined],
      true,
    ],
    ['selflock', '{commandContent:[1,1,125]}', s => s.inchings.map(i => i.setting.seconds), [0, 125], true],
    ['selflock', '{commandContent:[2,1,125]}', s => s.inchings.map(i => i.setting.seconds), [0, 0], false],
  ])('%s %s', (verb, text, seen, expected, lowers) => {
    const screen = reporting();
    screen.busy.hold();
    say(verb, text);
    expect([seen(screen), !covered(screen)]).toEqual([expected, lowers]);
  });

  test('nothing goes out that was neither reported nor typed', () => {
    const screen = openDevicePage(TwoRelay, record);
    steps();
    screen.kaiGuan(screen.temperature);
    saved(screen, screen.temperature, '5');
    expect(toasted()).toBe(notANumber);
    calibrate(screen, screen.humidity);
    expect([toasted(), screen.humidity.state.isShowJiaoZheng, steps()]).toEqual([notANumber, true, []]);
    screen.typeBound(screen.temperature, 'end', '8');
    screen.save(screen.temperature);
    expect(steps()).toHaveLength(1);
  });

  test('no report and no other unit takes an entry away before it is saved; what is no number is refused', () => {
    const screen = reporting();
    const { temperature } = screen;
    screen.typeBound(temperature, 'start', '-');
    screen.save(temperature);
    expect([toasted(), steps()]).toEqual([notANumber, []]);
    screen.typeBound(temperature, 'end', '25');
    say('startendtemp', '{param:[5,20]}');
    say('tempunit', '{unit:"F"}');
    expect(temperature.range.shown).toEqual({ start: '-', end: '77.0' });
    screen.typeBound(temperature, 'start', '50');
    say('startendtemp', '{param:[5,20]}');
    screen.save(temperature);
    expect(steps()).toEqual([loose('/setstartendtemp', 'setStartEndTemp', '[10.000000,25.000000]')]);
    expect(temperature.range.changes).toEqual({ start: '50', end: '77.0' });
    say('startendtemp', '{param:[10,25]}');
    expect([temperature.range.changes, temperature.range.shown]).toEqual([{}, { start: '50.0', end: '77.0' }]);
  });

  test('a range that was lost stays to be saved; after a wait for the line the order is what was tapped', async () => {
    const screen = reporting();
    Object.assign(broker, { up: false, reachable: false });
    saved(screen, screen.humidity, '70');
    await vi.advanceTimersByTimeAsync(0);
    say('startendrh', '{param:[60,45]}');
    expect(screen.humidity.range.changes).toEqual({ start: '70' });
    broker.reachable = true;
    screen.save(screen.humidity);
    screen.kaiGuan(screen.temperature);
    screen.typeBound(screen.humidity, 'start', '80');
    say('rhtemp', '{param:[23.456,55,"0","0"]}');
    await vi.advanceTimersByTimeAsync(0);
    expect(steps()).toEqual(
      expect.arrayContaining([
        loose('/setstartendrh', 'setStartEndRh', '[70,45]'),
        json('/setjdqkg', 'setJdqKg', '[1,0]'),
      ]),
    );
  });

  test("only the second channel's hold time can be typed as 0; the cover of a write has no time-out", () => {
    const screen = reporting();
    for (const inching of screen.inchings) inching.setMiao('0');
    screen.jiDianQiZiSuoUpdate(screen.humidity);
    expect([toasted(), steps()]).toEqual(['failed ,Hold time cannot be empty', []]);
    screen.jiDianQiZiSuoUpdate(screen.temperature);
    vi.advanceTimersByTime(60_000);
    expect([steps().length, covered(screen)]).toEqual([1, true]);
    say('selflock', '{commandContent:[0,0,1]}');
    expect([toasted(), covered(screen)]).toEqual(['successfully', false]);
  });
});

describe('the piano', () => {
  const status = ['A', 'C', 1, 218, 240, -15, 0, 0, 0, '562', 600, 500, 20, 0, 7, 0, 0];
  const report = (changes: object = {}) =>
    broker.say('PROWTM1', JSON.stringify({ param: Object.assign([...status], changes) }));
  const command = (method: string, param: string) => `APPWT 1 {"method":"${method}","param":${param},"time":77}`;
  function online(changes?: object) {
    const screen = openDevicePage(Piano, record);
    broker.say('returnisonlineM1', '{isOnLine:true}');
    if (changes) report(changes);
    steps();
    return screen;
  }
  function enter({ edit }: Piano, { isTemperature, range }: Channel, bound: Bound, text?: string) {
    const field = isTemperature ? 'otp' : bound;
    edit.focus(field, range.shown[bound]);
    if (text !== undefined) edit.type(field, text);
    hideKeyboard();
  }

  test('its opening, a whole status, and what is none', () => {
    const screen = openDevicePage(Piano, record);
    expect(steps()).toEqual(['+PROWT 0', 'findisonline 1 {}', 'APPWT 1 {"method":"find", "time":77}']);
    const seen = () =>
      screen.channels.map(({ state: s, range: { shown }, offset }) =>
        [s.reading, shown.start, shown.end, offset.shown.text, s.shangDianType, s.work.text].join(),
      );
    report();
    broker.say('PROWTM1', '{param:"none"}');
    expect(seen()).toEqual(['21.8,,24.0,-1.5,0,GANGQIN恒温中', '56.2,60.0,50.0,2.0,2,GANGQIN停止除湿']);
    broker.say('PROWTM1', '{param:["M","F","on","warm",950]}');
    expect([screen.mode, screen.state.unit, ...seen()]).toEqual([
      'manual',
      'F',
      ',,95.0,,,SC1000220',
      ',,,,,SC1000220',
    ]);
  });

  test.each<[method: string, param: string, act: (screen: Piano) => void]>([
    ['relay', '[0,0]', s => s.kaiGuan(s.temperature)],
    ['relay', '[1,1]', s => s.kaiGuan(s.humidity)],
    ['poweron', '[1,2]', s => s.choosePowerOn(s.humidity, 2)],
    ['oprate', 'M', s => s.sheZhiMoShi(false)],
    ['unit', 'F', s => s.chooseUnit('F')],
    ['otp', '25', s => enter(s, s.temperature, 'end', '25')],
    ['shumi', '[62,50]', s => enter(s, s.humidity, 'start', '62')],
    ['fix-t', '-1.5', s => calibrate(s, s.temperature)],
    ['fix-h', '2.0', s => calibrate(s, s.humidity)],
    ['stop', '1', s => s.switchStop()],
    ['stop', '0', s => (report({ 15: '1' }), s.switchStop())],
  ])('%s %s; during an outage once or never', async (method, param, act) => {
    const first = online({});
    act(first);
    expect([steps(), covered(first)]).toEqual([[command(method, param)], true]);
    const screen = online({});
    for (const reachable of [false, true]) {
      report();
      Object.assign(broker, { up: false, reachable });
      act(screen);
      await vi.advanceTimersByTimeAsync(1);
    }
    expect(steps().filter(step => step === command(method, param))).toHaveLength(1);
  });

  const gap = 'The starting humidity needs to be greater than the ending humidity by 10%';
  const most = (limit: string) => `The maximum temperature is ${limit}`;
  const least = (limit: number) => `The minimum humidity needs to be greater than ${limit}%`;
  // The outcome is what goes out, or else the toast.
  test.each<[status: object, field: 'stop' | Bound, typed: string, left: string, outcome: string]>([
    [{}, 'stop', '38', '38', '38'],
    [{}, 'stop', '38.1', '24.0', most('38℃')],
    [{ 0: 'M' }, 'stop', '40.09', '40.0', '40.0'],
    [{ 0: 'M' }, 'stop', '40.1', '24.0', most('40℃')],
    [{ 1: 'F' }, 'stop', '100.4', '100.4', '100.4'],
    [{ 1: 'F' }, 'stop', '100.5', '24.0', most('100.4℉')],
    [{ 0: 'M', 1: 'F' }, 'stop', '104', '104', '104'],
    [{ 0: 'M', 1: 'F' }, 'stop', '104.1', '24.0', most('104℉')],
    [{}, 'stop', '-.5', '-.5', '-0.5'],
    [{}, 'stop', 'abc', '24.0', notANumber],
    [{ 11: 313 }, 'start', '41.3', '41.3', '[41.3,31.3]'],
    [{}, 'start', '59.9', '60.0', gap],
    [{}, 'start', '.', '60.0', notANumber],
    [{}, 'start', '150', '60.0', '[60,50]'],
    [{}, 'end', '-32.', '32.', '[60,32]'],
    [{}, 'end', '31.9', '50.0', least(32)],
    [{}, 'end', '50.1', '50.0', gap],
    [{ 0: 'M' }, 'end', '37.9', '50.0', least(38)],
    [{ 0: 'M' }, 'end', '75', '75', '[60,75]'],
    [{ 0: 'M' }, 'end', '101', '50.0', '[60,50]'],
    [{ 10: 'x' }, 'end', '40', '50.0', notANumber],
  ])('with %j, %s typed as "%s" becomes "%s": %s', (changes, field, typed, left, outcome) => {
    const screen = online(changes);
    const [channel, bound] = field === 'stop' ? ([screen.temperature, 'end'] as const) : [screen.humidity, field];
    enter(screen, channel, bound, typed);
    const sent = steps().map(step => /"param":(.*),"time"/.exec(step)?.[1]);
    expect([channel.range.shown[bound], ...sent, toasted() ?? []].flat()).toEqual([left, outcome]);
  });

  test('before its first status nothing is the opposite of what it does', () => {
    const screen = online();
    screen.kaiGuan(screen.humidity);
    screen.switchStop();
    expect(toasted()).toBeUndefined();
    calibrate(screen, screen.temperature);
    expect([toasted(), steps()]).toEqual([notANumber, []]);
  });

  test('what it refuses: a relay in alarm, a second Confirm under the cover', () => {
    const screen = online({ 6: 1, 16: 1 });
    screen.kaiGuan(screen.temperature);
    expect(toasted()).toMatch(/in alarm state/);
    for (const text of ['1', '2']) calibrate(screen, screen.humidity, text);
    expect([screen.humidity.state.isShowJiaoZheng, steps()]).toEqual([true, [command('fix-h', '1')]]);
  });

  test('half a range that is on its way goes out with the next one, and none that never left', async () => {
    const screen = online({});
    Object.assign(broker, { up: false, reachable: false });
    enter(screen, screen.humidity, 'start', '75');
    await vi.advanceTimersByTimeAsync(0);
    expect(screen.humidity.range.shown.start).toBe('60.0');
    broker.up = true;
    enter(screen, screen.humidity, 'end', '45');
    enter(screen, screen.humidity, 'start', '80');
    expect(steps()).toEqual([command('shumi', '[60,45]'), command('shumi', '[80,45]')]);
  });

  test('a unit that it never takes goes with the cover', () => {
    const screen = online({});
    screen.chooseUnit('F');
    expect([screen.signOf(screen.temperature), screen.temperature.state.reading]).toEqual(['℉', '21.8']);
    vi.advanceTimersByTime(10_000);
    expect([toasted(), screen.signOf(screen.temperature)]).toEqual(['Operation timeout', '℃']);
    enter(screen, screen.temperature, 'end', '95');
    expect(toasted()).toBe(most('38℃'));
  });

  test.each([
    ['{param:2}', ' Upgrade completed'],
    ['{method:"update",param:5}', 'upgrade fails, error code: 5'],
    ['{method:"update",code:2,err:0,percent:4}', undefined],
    ['{method:"update",code:3,err:0}', ' Upgrade completed'],
    ['{method:"update",code:2,err:9}', 'upgrade fails, error code: 2-9'],
    ['{method:"iap",code:3,err:0}', undefined],
  ])('of its upgrade, %s says %s', (text, said) => {
    online();
    broker.say('ClientProducerToServerM1', text);
    expect(toasted()).toBe(said);
  });
});

import { beforeEach, describe, expect, test, vi } from 'vitest';

import { addListener } from '../../shell/events';
import { setLanguage } from '../../shell/i18n';
import {
  takeBrokerCalls,
  openDeviceScreen,
  mockBackEnd,
  mockBroker,
  mockKeyboard,
  takeToast,
  clearToasts,
  discardBrokerCalls,
} from '../../testing/mocks';
import { advanceTime, flushPromises } from '../../testing/time';
import { reactionTime } from '../../widgets/overlay/shield';
import type { Bound, Channel } from './Channel';
import type { ClimateController } from './ClimateController';
import { PianoController as Piano } from './PianoController';
import { TwoRelayController as TwoRelay } from './TwoRelayController';

const record = { macAddress: 'M1', guJianDownLoadUrl: 'http://f/w.bin' };
const notANumber = 'Must be of numeric type';
const outOfRange = 'Value Out Of Range!';
let broker: ReturnType<typeof mockBroker>;
let backEnd: ReturnType<typeof mockBackEnd>;
let hideKeyboard: () => void;
const takeCommands = () => takeBrokerCalls('M1');
const isOverlayShown = (screen: ClimateController) => screen.busy.state.kaiGuanZheZhao;

beforeEach(() => {
  vi.useFakeTimers({ now: 77_000 });
  setLanguage('en');
  broker = mockBroker();
  hideKeyboard = mockKeyboard();
  backEnd = mockBackEnd({
    '/api/device/getAllDingShi': ({ text }) => ({ result: text?.includes('"2"}') ? [{}] : [] }),
  });
  clearToasts();
});

function calibrate(screen: ClimateController, channel: Channel, text?: string) {
  channel.openOffsetDialog();
  if (text !== undefined) screen.changeOffset(channel, text);
  screen.confirmOffset(channel);
}

test('counts the timers, delays and loops of each channel, and reloads the device list when it closes', async () => {
  const screen = openDeviceScreen(TwoRelay, record);
  await vi.waitFor(() => expect(screen.channels.map(({ schedules }) => schedules.state.yanShiGeShu)).toEqual([0, 1]));
  expect(backEnd.requests.map(({ text }) => text?.replace('userDeviceBusinessId:"b1",', ''))).toEqual([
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
  screen.unmount();
  listening.remove();
  expect(reload).toHaveBeenCalledOnce();
});

test.each<[string, 'C' | 'F', boolean, boolean]>([
  ['-10', 'C', false, false],
  ['10.5', 'C', true, true],
  ['-18', 'F', false, true],
  ['18.5', 'F', true, true],
])(
  'an offset of "%s" in %s is invalid for the temperature: %s, for the humidity: %s',
  (text, unit, ...expectedInvalid) => {
    const screen = openDeviceScreen(TwoRelay, record);
    screen.state.unit = unit;
    discardBrokerCalls();
    for (const channel of screen.channels) {
      calibrate(screen, channel, text);
      screen.busy.hide();
    }
    expect(screen.channels.map(channel => screen.isOffsetInvalid(channel))).toEqual(expectedInvalid);
    expect(takeCommands()).toHaveLength(expectedInvalid.filter(isInvalid => !isInvalid).length);
  },
);

describe('the two-relay controller', () => {
  const sendReport = (verb: string, text: string) => broker.deliver(`M1/return${verb}`, text);
  const looseCommand = (verb: string, method: string, content: string) =>
    `${verb} 1 {method: "${method}", mac: "M1", commandContent: ${content}}`;
  const jsonCommand = (verb: string, method: string, content: string) =>
    `${verb} 1 {"method":"${method}","MAC":"M1","commandContent":${content}}`;
  function openReporting() {
    const screen = openDeviceScreen(TwoRelay, record);
    sendReport('rhtemp', '{param:[23.456,55,"1","0"]}');
    sendReport('startendtemp', '{param:[10,30]}');
    sendReport('startendrh', '{param:[60,45]}');
    discardBrokerCalls();
    return screen;
  }
  const changeStartAndSave = (screen: TwoRelay, channel: Channel, start: string) => {
    screen.changeBound(channel, 'start', start);
    screen.saveRange(channel);
  };
  const saveInching = (screen: TwoRelay, channel: Channel, reply: string) => {
    sendReport('selflock', `{commandContent:${reply}}`);
    screen.jiDianQiZiSuoUpdate(channel);
  };

  test('subscribes to its topics and sends its queries in the required order', () => {
    openDeviceScreen(TwoRelay, record);
    const ownTopics =
      'nowstatus startendrh sdstatus selflock isonline rhtemp version rhtempmodel tempunit startendtemp realtemp';
    expect(broker.subscribed).toEqual(
      [
        ...ownTopics.split(' ').map(verb => `M1/return${verb}`),
        ...['isonline', 'sdstatus', 'nowstatus', 'version'].map(verb => `return${verb}M1`),
        ...['realrh', 'jdqkg', 'update'].map(verb => `M1/return${verb}`),
      ].map(topic => [topic, 0]),
    );
    expect(broker.sentMessages[0]?.topic).toBe('M1findisonline');
    expect(takeCommands().slice(18)).toEqual([
      looseCommand('findisonline', 'isOnline', '""'),
      looseCommand('/findtempunit', 'findTempUnit', '""'),
      looseCommand('/findrhtemp', 'findrhtemp', '"", "time":77'),
      looseCommand('/findrhtempmodel', 'findRhTempModel', '"", "time":77'),
      looseCommand('/findstartendtemp', 'findStartEndTemp', '""'),
      looseCommand('/findstartendrh', 'findStartEndRh', '""'),
      looseCommand('/findsdstatus', 'findsdstatus', '""'),
    ]);
  });

  test.each<[text: string, showsOverlay: boolean, action: (screen: TwoRelay) => void]>([
    [jsonCommand('/setjdqkg', 'setJdqKg', '[1,0]'), true, s => s.kaiGuan(s.temperature)],
    [jsonCommand('/setjdqkg', 'setJdqKg', '[2,1]'), true, s => s.kaiGuan(s.humidity)],
    [looseCommand('/updatesdstatus', 'updatesdstatus', '[1,2]'), true, s => s.setPowerOnState(s.humidity, 2)],
    [
      jsonCommand('/findselflock', 'findselflock', '"1"'),
      false,
      ({ inchings: [, humidityInching] }) => {
        humidityInching.open();
        humidityInching.close();
      },
    ],
    [
      jsonCommand('/setselflock', 'setselflock', '["0","0","125"]'),
      true,
      s => saveInching(s, s.temperature, '[0,0,125]'),
    ],
    [jsonCommand('/setselflock', 'setselflock', '["1","1","59"]'), true, s => saveInching(s, s.humidity, '["1",1,59]')],
    [looseCommand('/setrhtempmodel', 'setRhTempModel', '"Z"'), false, s => s.sheZhiMoShi(true)],
    [looseCommand('/setrhtempmodel', 'setRhTempModel', '"S"'), false, s => s.sheZhiMoShi(false)],
    [looseCommand('/settempunit', 'setTempUnit', '"F"'), true, s => s.setUnit('F')],
    [
      looseCommand('/setstartendtemp', 'setStartEndTemp', '[-40.000000,30.000000]'),
      true,
      s => changeStartAndSave(s, s.temperature, '-40'),
    ],
    [
      looseCommand('/setstartendtemp', 'setStartEndTemp', '[0.000000,30.000000]'),
      true,
      s => changeStartAndSave(s, s.temperature, '0'),
    ],
    [
      looseCommand('/setstartendtemp', 'setStartEndTemp', '[25.277778,30.000000]'),
      true,
      s => {
        sendReport('tempunit', '{unit:"F"}');
        changeStartAndSave(s, s.temperature, '77.5');
      },
    ],
    [
      looseCommand('/setstartendrh', 'setStartEndRh', '[55.5,45]'),
      true,
      s => changeStartAndSave(s, s.humidity, '-55.55'),
    ],
    [looseCommand('/setstartendrh', 'setStartEndRh', '[100,45]'), true, s => changeStartAndSave(s, s.humidity, '100')],
    [looseCommand('/setrealtemp', 'setRealTemp', '-5.0'), true, s => calibrate(s, s.temperature, '-5.0')],
    [looseCommand('/setrealrh', 'setRealRh', '2'), true, s => calibrate(s, s.humidity, '2.')],
    [
      'ServerProducerToClient 1 {"method":"update","MAC":"M1","codeurl":"http://f/w.bin"}',
      true,
      s => {
        // An upgrade only starts if no other one is in progress.
        s.upgrade.finish('done');
        s.guJianShengJi();
      },
    ],
  ])('sends %s, and sends it only once after a reconnect', async (text, showsOverlay, action) => {
    const screen = openReporting();
    action(screen);
    expect([takeCommands(), isOverlayShown(screen)]).toEqual([[text], showsOverlay]);
    const screenInOutage = openReporting();
    broker.isConnected = false;
    action(screenInOutage);
    await advanceTime(1);
    expect(takeCommands().filter(step => step === text)).toHaveLength(1);
  });

  test.each<
    [verb: string, text: string, getState: (screen: TwoRelay) => unknown, expected: unknown, hidesOverlay: boolean]
  >([
    ['isonline', '{isOnLine:1}', s => s.state.zaiXian, true, false],
    ['rhtempmodel', '{model:"Z"}', s => s.mode, 'automatic', false],
    ['version', '{version:"V2"}', s => s.state.guJianVersion, 'V2', false],
    [
      'tempunit',
      '{unit:"F"}',
      s => [s.temperature.state.reading, s.temperature.range.values.end],
      ['74.3', '86.0'],
      true,
    ],
    ['tempunit', '{}', s => s.state.unit, undefined, false],
    ['rhtemp', '{param:[1,2,0,1]}', s => s.channels.map(c => c.state.workState.text), ['SC1000224', 'SC1000228'], true],
    ['rhtemp', '{param:["warm",null]}', s => s.channels.map(c => c.state.reading), ['23.5', '55'], true],
    ['rhtemp', '{}', s => s.temperature.state.kaiGuan, true, false],
    ['startendtemp', '{param:["30",20]}', s => s.temperature.state.workState.text, 'SC1000225', true],
    ['startendtemp', '{param:[20,20]}', s => s.temperature.state.workState.text, 'SC1000259', true],
    [
      'startendrh',
      '{param:[40]}',
      s => [s.humidity.range.values.end, s.humidity.state.workState.text],
      ['45.0', 'SC1000227'],
      true,
    ],
    ['realtemp', '{param:2}', s => s.temperature.offset.values.text, '2', true],
    ['realrh', '{param:2}', s => s.humidity.offset.values.text, '2.0', true],
    ['jdqkg', '{param:[7,1]}', s => s.channels.map(c => c.state.kaiGuan), [true, true], true],
    ['update', '{update:5}', takeToast, 'upgrade fails, error code: 5', true],
    ['sdstatus', '{commandContent:[2,0]}', s => s.channels.map(c => c.state.shangDianType), [2, 0], true],
    [
      'sdstatus',
      '{state:1}',
      s => [s.temperature.state.shangDianStatus, s.temperature.state.shangDianType],
      [1, undefined],
      true,
    ],
    ['selflock', '{commandContent:[1,1,125]}', s => s.inchings.map(i => i.setting.seconds), [NaN, 125], true],
    ['selflock', '{commandContent:[2,1,125]}', s => s.inchings.map(i => i.setting.seconds), [NaN, NaN], false],
  ])('applies the report %s %s', (verb, text, getState, expected, hidesOverlay) => {
    const screen = openReporting();
    screen.busy.showWithoutTimeout();
    sendReport(verb, text);
    expect([getState(screen), !isOverlayShown(screen)]).toEqual([expected, hidesOverlay]);
  });

  test('sends no value that was neither reported nor typed', () => {
    const screen = openDeviceScreen(TwoRelay, record);
    discardBrokerCalls();
    screen.kaiGuan(screen.temperature);
    changeStartAndSave(screen, screen.temperature, '5');
    expect(takeToast()).toBe(notANumber);
    calibrate(screen, screen.humidity);
    expect([takeToast(), screen.humidity.state.isShowJiaoZheng, takeCommands()]).toEqual([notANumber, true, []]);
    screen.changeBound(screen.temperature, 'end', '8');
    screen.saveRange(screen.temperature);
    expect(takeCommands()).toHaveLength(1);
  });

  test.each(['', '-', '.'])('sends no limit or offset for the text "%s", and shows the reported one again', text => {
    const screen = openReporting();
    for (const channel of screen.channels) {
      screen.changeBound(channel, 'end', '50');
      changeStartAndSave(screen, channel, text);
      expect([takeToast(), channel.range.changes]).toEqual([notANumber, { end: '50' }]);
      calibrate(screen, channel, text);
      expect([takeToast(), channel.offset.changes]).toEqual([notANumber, {}]);
    }
    expect(takeCommands()).toEqual([]);
  });

  test('sends no number outside the limits, which depend on the unit, and keeps the text', () => {
    const screen = openReporting();
    for (const [channel, text, toast] of [
      [screen.temperature, '2250', 'Between  -40~110'],
      [screen.temperature, '-45', 'Between  -40~110'],
      [screen.humidity, '100.5', 'Parameter error'],
    ] as const) {
      changeStartAndSave(screen, channel, text);
      expect([takeToast(), takeCommands(), channel.range.values.start]).toEqual([toast, [], text]);
    }
    sendReport('tempunit', '{unit:"F"}');
    changeStartAndSave(screen, screen.temperature, '230');
    expect([takeToast(), takeCommands().length]).toEqual([undefined, 1]);
  });

  test('keeps a typed limit through reports and unit changes until it is saved', () => {
    const screen = openReporting();
    const { temperature } = screen;
    screen.changeBound(temperature, 'start', '-');
    screen.changeBound(temperature, 'end', '25');
    sendReport('startendtemp', '{param:[5,20]}');
    sendReport('tempunit', '{unit:"F"}');
    expect(temperature.range.values).toEqual({ start: '-', end: '77.0' });
    screen.changeBound(temperature, 'start', '50');
    sendReport('startendtemp', '{param:[5,20]}');
    screen.saveRange(temperature);
    expect(takeCommands()).toEqual([looseCommand('/setstartendtemp', 'setStartEndTemp', '[10.000000,25.000000]')]);
    expect(temperature.range.changes).toEqual({ start: '50', end: '77.0' });
    sendReport('startendtemp', '{param:[10,25]}');
    expect([temperature.range.changes, temperature.range.values]).toEqual([{}, { start: '50.0', end: '77.0' }]);
  });

  test('keeps a range whose command was lost, and sends what the user tapped after a reconnect', async () => {
    const screen = openReporting();
    Object.assign(broker, { isConnected: false, isReachable: false });
    changeStartAndSave(screen, screen.humidity, '70');
    await flushPromises();
    sendReport('startendrh', '{param:[60,45]}');
    expect(screen.humidity.range.changes).toEqual({ start: '70' });
    broker.isReachable = true;
    screen.saveRange(screen.humidity);
    screen.kaiGuan(screen.temperature);
    screen.changeBound(screen.humidity, 'start', '80');
    sendReport('rhtemp', '{param:[23.456,55,"0","0"]}');
    await flushPromises();
    expect(takeCommands()).toEqual(
      expect.arrayContaining([
        looseCommand('/setstartendrh', 'setStartEndRh', '[70,45]'),
        jsonCommand('/setjdqkg', 'setJdqKg', '[1,0]'),
      ]),
    );
  });

  test('if inching is off, a hold time of 0 is replaced by the stored one, because the device would ignore the command', () => {
    const screen = openReporting();
    sendReport('selflock', '{commandContent:[1,1,125]}');
    const { form } = screen.inchings[1];
    form.changeSettings({ jiDianQiZiSuoZhuangTai: false, baoChiShiJianFen: '0', baoChiShiJian: '0' });
    screen.jiDianQiZiSuoUpdate(screen.humidity);
    expect(takeCommands()).toEqual([jsonCommand('/setselflock', 'setselflock', '["1","0","125"]')]);
  });

  test('only the report of the new power-on state hides the overlay, or one that names no channel', () => {
    const screen = openReporting();
    const unrelatedReports = () => {
      sendReport('rhtemp', '{param:[23.456,55,"1","0"]}');
      sendReport('sdstatus', '{commandContent:[2,0]}');
    };
    screen.setPowerOnState(screen.humidity, 1);
    unrelatedReports();
    expect(isOverlayShown(screen)).toBe(true);
    vi.advanceTimersByTime(10_000);
    expect([takeToast(), isOverlayShown(screen)]).toEqual(['Operation timeout', false]);
    for (const reply of ['{commandContent:[2,1]}', '{state:2}']) {
      screen.setPowerOnState(screen.humidity, 1);
      sendReport('sdstatus', reply);
      expect(isOverlayShown(screen)).toBe(false);
    }
  });

  test('if the device misses a change of the unit, the app says so and shows the reported unit again', () => {
    const screen = openReporting();
    sendReport('tempunit', '{unit:"C"}');
    screen.setUnit('F');
    sendReport('rhtemp', '{param:[23.456,55,"1","0"]}');
    expect([isOverlayShown(screen), screen.state.unit]).toEqual([true, 'F']);
    discardBrokerCalls();
    vi.advanceTimersByTime(10_000);
    expect([takeToast(), isOverlayShown(screen)]).toEqual(['Operation timeout', false]);
    expect(takeCommands()).toContain(looseCommand('/findtempunit', 'findTempUnit', '""'));
    sendReport('tempunit', '{unit:"C"}');
    expect(screen.state.unit).toBe('C');
    screen.setUnit('F');
    sendReport('tempunit', '{unit:"F"}');
    expect(isOverlayShown(screen)).toBe(false);
  });

  test('only the humidity accepts a typed hold time of 0, and the overlay ends when inching is saved, or after ten seconds', () => {
    const screen = openReporting();
    for (const inching of screen.inchings) {
      inching.setMinutes('0');
      inching.setSeconds('0');
    }
    screen.jiDianQiZiSuoUpdate(screen.humidity);
    expect([takeToast(), takeCommands()]).toEqual(['failed ,Hold time cannot be empty', []]);
    screen.jiDianQiZiSuoUpdate(screen.temperature);
    expect([takeCommands().length, isOverlayShown(screen)]).toEqual([1, true]);
    sendReport('selflock', '{commandContent:[0,0,1]}');
    expect([takeToast(), isOverlayShown(screen)]).toEqual(['successfully', false]);
    screen.jiDianQiZiSuoUpdate(screen.temperature);
    vi.advanceTimersByTime(10_000);
    expect([takeToast(), isOverlayShown(screen)]).toEqual(['Operation timeout', false]);
  });
});

describe('the piano', () => {
  const status = ['A', 'C', 1, 218, 240, -15, 0, 0, 0, '562', 600, 500, 20, 0, 7, 0, 0];
  const report = (changes: object = {}) =>
    broker.deliver('PROWTM1', JSON.stringify({ param: Object.assign([...status], changes) }));
  const command = (method: string, param: string) => `APPWT 1 {"method":"${method}","param":${param},"time":77}`;
  function openOnline(changes?: object) {
    const screen = openDeviceScreen(Piano, record);
    broker.deliver('returnisonlineM1', '{isOnLine:true}');
    if (changes) report(changes);
    // Give the user time to see the status.
    vi.advanceTimersByTime(reactionTime);
    discardBrokerCalls();
    return screen;
  }
  function enterBound({ pendingEdit }: Piano, { isTemperature, range }: Channel, bound: Bound, text?: string) {
    const field = isTemperature ? 'otp' : bound;
    pendingEdit.startEditing(field, range.values[bound]);
    if (text !== undefined) pendingEdit.changeText(field, text);
    hideKeyboard();
  }

  test('sends its queries, and applies a status as far as its values are valid', () => {
    const screen = openDeviceScreen(Piano, record);
    expect(takeCommands()).toEqual(['+PROWT 0', 'findisonline 1 {}', 'APPWT 1 {"method":"find", "time":77}']);
    const shownTexts = () =>
      screen.channels.map(({ state: s, range: { values }, offset }) =>
        [s.reading, values.start, values.end, offset.values.text, s.shangDianType, s.workState.text].join(),
      );
    report();
    broker.deliver('PROWTM1', '{param:"none"}');
    expect(shownTexts()).toEqual(['21.8,,24.0,-1.5,0,GANGQIN恒温中', '56.2,60.0,50.0,2.0,2,GANGQIN停止除湿']);
    broker.deliver('PROWTM1', '{param:["M","F","on","warm",950]}');
    expect([screen.mode, screen.state.unit, ...shownTexts()]).toEqual([
      'manual',
      'F',
      ',,95.0,,,SC1000220',
      ',,,,,SC1000220',
    ]);
  });

  test.each<[method: string, param: string, action: (screen: Piano) => void]>([
    ['relay', '[0,0]', s => s.kaiGuan(s.temperature)],
    ['relay', '[1,1]', s => s.kaiGuan(s.humidity)],
    ['poweron', '[1,2]', s => s.setPowerOnState(s.humidity, 2)],
    ['oprate', 'M', s => s.sheZhiMoShi(false)],
    ['unit', 'F', s => s.setUnit('F')],
    ['otp', '25', s => enterBound(s, s.temperature, 'end', '25')],
    ['shumi', '[62,50]', s => enterBound(s, s.humidity, 'start', '62')],
    ['fix-t', '-1.5', s => calibrate(s, s.temperature)],
    ['fix-h', '2.0', s => calibrate(s, s.humidity)],
    ['stop', '1', s => s.toggleEmergencyStop()],
    [
      'stop',
      '0',
      s => {
        report({ 15: '1' });
        s.toggleEmergencyStop();
      },
    ],
  ])('sends %s %s, and during an outage only if the broker can be reached in time', async (method, param, action) => {
    const first = openOnline({});
    action(first);
    expect([takeCommands(), isOverlayShown(first)]).toEqual([[command(method, param)], true]);
    const screen = openOnline({});
    for (const reachable of [false, true]) {
      report();
      Object.assign(broker, { isConnected: false, isReachable: reachable });
      action(screen);
      await advanceTime(1);
    }
    expect(takeCommands().filter(step => step === command(method, param))).toHaveLength(1);
  });

  const gapToast = 'The starting humidity needs to be greater than the ending humidity by 10%';
  const maxTemperatureToast = (limit: string) => `The maximum temperature is ${limit}`;
  const minHumidityToast = (limit: number) => `The minimum humidity needs to be greater than ${limit}%`;
  // `outcome` is the value in the sent command, or the toast if nothing is sent.
  test.each<[status: object, field: 'stop' | Bound, input: string, shownText: string, outcome: string]>([
    [{}, 'stop', '38', '38', '38'],
    [{}, 'stop', '38.1', '24.0', maxTemperatureToast('38℃')],
    [{ 0: 'M' }, 'stop', '40.09', '40.0', '40.0'],
    [{ 0: 'M' }, 'stop', '40.1', '24.0', maxTemperatureToast('40℃')],
    [{ 1: 'F' }, 'stop', '100.4', '100.4', '100.4'],
    [{ 1: 'F' }, 'stop', '100.5', '24.0', maxTemperatureToast('100.4℉')],
    [{ 0: 'M', 1: 'F' }, 'stop', '104', '104', '104'],
    [{ 0: 'M', 1: 'F' }, 'stop', '104.1', '24.0', maxTemperatureToast('104℉')],
    [{}, 'stop', '-.5', '-0.5', '-0.5'],
    [{}, 'stop', 'abc', '24.0', notANumber],
    [{ 11: 313 }, 'start', '41.3', '41.3', '[41.3,31.3]'],
    [{}, 'start', '59.9', '60.0', gapToast],
    [{}, 'start', '.', '60.0', notANumber],
    [{}, 'start', '150', '60.0', outOfRange],
    [{}, 'end', '-32.', '32', '[60,32]'],
    [{}, 'end', '31.9', '50.0', minHumidityToast(32)],
    [{}, 'end', '50.1', '50.0', gapToast],
    [{ 0: 'M' }, 'end', '37.9', '50.0', minHumidityToast(38)],
    [{ 0: 'M' }, 'end', '75', '75', '[60,75]'],
    [{ 0: 'M' }, 'end', '101', '50.0', outOfRange],
    [{ 10: 'x' }, 'end', '40', '50.0', notANumber],
  ])('with status %j, %s typed as "%s" shows "%s" and results in %s', (changes, field, input, shownText, outcome) => {
    const screen = openOnline(changes);
    const [channel, bound] = field === 'stop' ? ([screen.temperature, 'end'] as const) : [screen.humidity, field];
    enterBound(screen, channel, bound, input);
    const sent = takeCommands().map(step => /"param":(.*),"time"/.exec(step)?.[1]);
    expect([channel.range.values[bound], ...sent, takeToast() ?? []].flat()).toEqual([shownText, outcome]);
  });

  test('before the first report, it can be stopped, but no relay is switched and no offset is sent', async () => {
    const screen = openOnline();
    screen.kaiGuan(screen.humidity);
    expect(takeToast()).toBeUndefined();
    calibrate(screen, screen.temperature);
    expect([takeToast(), takeCommands()]).toEqual([notANumber, []]);
    screen.toggleEmergencyStop();
    screen.toggleEmergencyStop();
    expect(takeCommands()).toEqual([command('stop', '1'), command('stop', '1')]);
    // This report is older than the command.
    report({ 15: 0 });
    expect(isOverlayShown(screen)).toBe(true);
    report({ 15: 1 });
    expect(isOverlayShown(screen)).toBe(false);
    // The user hasn't seen yet that the device has stopped. A double tap mustn't let it run again either.
    await advanceTime(100);
    screen.toggleEmergencyStop();
    await advanceTime(350);
    screen.toggleEmergencyStop();
    expect(takeCommands()).toEqual([command('stop', '1'), command('stop', '1')]);
    await advanceTime(400);
    screen.toggleEmergencyStop();
    expect(takeCommands()).toEqual([expect.stringContaining('"stop","param":0')]);
  });

  test('during an alarm, a relay can only be switched off', () => {
    const screen = openOnline({ 6: 1 });
    screen.kaiGuan(screen.temperature);
    expect([takeToast(), takeCommands()]).toEqual([undefined, [command('relay', '[0,0]')]]);
    report({ 2: 0, 6: 1 });
    screen.kaiGuan(screen.temperature);
    expect([takeToast(), takeCommands()]).toEqual([expect.stringContaining('in alarm state'), []]);
  });

  test('refuses to send a second offset while a command runs', () => {
    const screen = openOnline({ 16: 1 });
    for (const text of ['1', '2']) calibrate(screen, screen.humidity, text);
    expect([screen.humidity.state.isShowJiaoZheng, takeCommands()]).toEqual([true, [command('fix-h', '1')]]);
  });

  test('sends an unconfirmed limit again with the next one, unless its command was lost', async () => {
    const screen = openOnline({});
    Object.assign(broker, { isConnected: false, isReachable: false });
    enterBound(screen, screen.humidity, 'start', '75');
    await flushPromises();
    expect(screen.humidity.range.values.start).toBe('60.0');
    broker.isConnected = true;
    enterBound(screen, screen.humidity, 'end', '45');
    enterBound(screen, screen.humidity, 'start', '80');
    expect(takeCommands()).toEqual([command('shumi', '[60,45]'), command('shumi', '[80,45]')]);
  });

  test("shows the old unit again if the device doesn't confirm the new one in time", () => {
    const screen = openOnline({});
    screen.setUnit('F');
    expect([screen.getUnitSign(screen.temperature), screen.temperature.state.reading]).toEqual(['℉', '21.8']);
    vi.advanceTimersByTime(10_000);
    expect([takeToast(), screen.getUnitSign(screen.temperature)]).toEqual(['Operation timeout', '℃']);
    enterBound(screen, screen.temperature, 'end', '95');
    expect(takeToast()).toBe(maxTemperatureToast('38℃'));
  });

  test.each([
    ['{param:2}', ' Upgrade completed'],
    ['{method:"update",param:5}', 'upgrade fails, error code: 5'],
    ['{method:"update",code:2,err:0,percent:4}', undefined],
    ['{method:"update",code:3,err:0}', ' Upgrade completed'],
    ['{method:"update",code:2,err:9}', 'upgrade fails, error code: 2-9'],
    ['{method:"iap",code:3,err:0}', undefined],
  ])('after the upgrade report %s, the toast is %s', (text, expectedToast) => {
    openOnline();
    broker.deliver('ClientProducerToServerM1', text);
    expect(takeToast()).toBe(expectedToast);
  });
});

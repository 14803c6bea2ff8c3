import { expect, test } from 'vitest';

import { emit } from '../../../shell/events';
import { takeToast, discardBrokerCalls } from '../../../testing/mocks';
import {
  createChannelReport,
  type Changes,
  commandText,
  mocks,
  enterValue,
  openPanel,
  mac,
  programStatus,
  createDeviceReport,
  sendReport,
  takeCommands,
  setUpRegulatorTests,
} from '../../../testing/regulator';
import { advanceTime, flushPromises } from '../../../testing/time';
import type { ListName } from '../status';
import type { Panel } from './Panel';
import type { ValueName } from './valueDefinitions';

setUpRegulatorTests();

const saveHoldTime = (text?: string) => (panel: Panel) => {
  panel.inching.open();
  discardBrokerCalls();
  if (text !== undefined) panel.inching.changeHoldTime(text);
  panel.inching.jiDianQiZiSuoUpdate();
};

const alarmToast = 'In alarm or emergency stop state, the relay cannot be operated';
const powerOffToast = 'Cannot operate when powered off';
/**
 * The state, the user's action, and the result for a regulator: a command as "method value", a toast, or nothing. If
 * the result for a channel is different, it follows at the end.
 */
// prettier-ignore
const samples: [Changes, (panel: Panel) => void, string, string?][] = [
  [{ power: 0, fault: 2 }, panel => panel.setMode(2), 'oprate 2'],
  [{}, panel => panel.toggleRelay(), 'relay 1'],
  [{ output: '1', shutdown: 1 }, panel => panel.toggleRelay(), 'relay 0'],
  [{ fault: 2 }, panel => panel.toggleRelay(), 'relay 1'],
  [{ fault: 4, direction: 1 }, panel => panel.toggleRelay(), 'relay 1'],
  [{ fault: 2, output: 1, shutdown: 1 }, panel => panel.toggleRelay(), 'relay 0'],
  [{ fault: 1, shutdown: 1 }, panel => panel.toggleRelay(), alarmToast, 'relay 1'],
  [{ fault: 3, shutdown: 1, power: 0 }, panel => panel.toggleRelay(), alarmToast, powerOffToast],
  [{ power: 0 }, panel => panel.toggleRelay(), powerOffToast],
  [{ all: 0 }, panel => panel.toggleRelay(), 'relay 1', powerOffToast],
  [{ thresholdKind: 7 }, panel => panel.setDirection(false), 'mode 1'],
  [{ thresholdKind: 0 }, panel => panel.setDirection(false), '', 'mode 1'],
  [{ thresholdKind: 2 }, panel => panel.setDirection(true), 'mode 0'],
  [{}, panel => panel.toggleDelay(), 'sw_dly 1'],
  [{ delayOn: 1 }, panel => panel.toggleDelay(), 'sw_dly 0'],
  [{}, panel => panel.setPowerOnState(0), 'poweron 0'],
  [{}, enterValue('first', '25.0'), 'stemp 25.0'],
  [{}, enterValue('second', '-5.'), 'btemp -5'],
  [{}, enterValue('delay', '9999'), 'delay 9999'],
  [{}, enterValue('first', '-'), 'Cannot be empty'],
  [programStatus(9), panel => panel.togglePause(), 'AiPause [1]', 'AiPause 1'],
  [programStatus(9, 1), panel => panel.togglePause(), 'AiPause [0]', 'AiPause 0'],
  [programStatus(9, '1'), panel => panel.togglePause(), 'AiPause [1]', 'AiPause 0'],
  [programStatus(9), panel => panel.stopProgram(), 'AiStop [1]', 'AiStop 1'],
  [{}, panel => { panel.togglePause(); panel.stopProgram(); }, 'AiStop [1]', 'AiStop 1'],
  [{}, panel => panel.stopLoop(), 'CircleStop [1]', 'CircleStop 1'],
  [{}, panel => panel.inching.jiDianQiZiSuoKaiGuan(false), 'insh_sw 0'],
  [{ inching: 0 }, saveHoldTime(), 'insh_time 15'],
  [{}, saveHoldTime('2.55'), 'insh_time 25'],
  [{}, saveHoldTime('.29'), 'Value Out Of Range!'],
  [{}, saveHoldTime('0'), 'insh_time 0'],
  [{}, saveHoldTime(''), 'Cannot be empty'],
  [{}, saveHoldTime('-.'), 'Cannot be empty'],
  [{ inching: 0 }, saveHoldTime(''), ''],
  [{ inching: 0 }, saveHoldTime('0'), ''],
  [{}, saveHoldTime('-1.5'), 'Value Out Of Range!'],
  [{ holdTime: null }, saveHoldTime(), ''],
  [{ inching: null }, saveHoldTime('1'), ''],
];

test.each(
  samples.flatMap(([changes, action, single, card = single]) => [
    ['single', single, changes, action] as const,
    ['card', card, changes, action] as const,
  ]),
)('%s panel: the result is "%s" in the state %j', (device, outcome, changes, action) => {
  const { screen, panel } = openPanel[device](changes);
  action(panel);
  const [, method, value] = /^(\w+) ([-\d.[\]]+)$/.exec(outcome) ?? [];
  const param = device === 'card' ? `[1,${value}]` : value!;
  const isPlain = method?.startsWith('insh');
  const text = isPlain ? `APPWT 1 {"method":"${method}","param":${param}}` : commandText(method!, param);
  expect([takeCommands(), takeToast() ?? '', screen.busy.state.kaiGuanZheZhao]).toEqual(
    method ? [[text], '', !isPlain] : [[], outcome, false],
  );
});

test.each([
  ['single', '25.0'],
  ['card', '[1,25.0]'],
] as const)(
  '%s panel: sends a command once after a reconnect, or never if the connection takes too long',
  async (device, param) => {
    const { panel } = openPanel[device]();
    const commands = () => takeCommands().filter(step => /stemp|btemp/.test(step));
    Object.assign(mocks.broker, { isConnected: false, isReachable: false });
    enterValue('second', '3')(panel);
    await flushPromises();
    mocks.broker.isReachable = true;
    enterValue('first', '25.0')(panel);
    await flushPromises();
    emit('mqttChongLian');
    expect(commands()).toEqual([commandText('stemp', param)]);
  },
);

test.each<[Changes, ValueName, number, string]>([
  [{ thresholdKind: 2 }, 'first', 20, 'Start 20.0℃ 3'],
  [{ thresholdKind: 3, unit: 'F' }, 'second', 0, 'Back 0.0℉ 3'],
  [{ thresholdKind: 4, unit: 'K' }, 'second', NaN, '-- % 3'],
  [{}, 'delay', 0, 'Delay 0s 4'],
])('in the state %j, the keypad for %s opens with %d as "%s"', (changes, name, value, shown) => {
  const { panel } = openPanel.card(changes);
  panel.openKeypad(name, value);
  const row = panel.options.keypad.state.request!;
  expect(`${row.title} ${row.value}${row.unit} ${row.maxIntegerDigits}`).toBe(shown);
});

test.each([
  ['single', ['00:02:03', '00:02:05', '00:01:58', '00:01:58', '00:01:30', '00:01:28', undefined, undefined]],
  ['card', ['00:02:03', '00:02:03', '00:01:58', '00:00:00', '00:01:30', '00:01:28', '00:00:00', undefined]],
] as const)('%s panel: updates the remaining time of a program from the reports', async (device, texts) => {
  const { panel, report } = openPanel[device]();
  const steps = [
    programStatus(125),
    programStatus(125),
    programStatus(120),
    programStatus(0),
    programStatus(90, '1'),
    programStatus(90),
    programStatus('x'),
    {},
  ];
  const seen = [];
  for (const [n, changes] of steps.entries()) {
    report(changes);
    await advanceTime(n === 1 ? 0 : 2000);
    seen.push(panel.programTime.text);
  }
  expect(seen).toEqual(texts);
});

const settings: [name: string, before: Changes, change: (panel: Panel) => void, after: Changes][] = [
  ['the power-on state', { powerOnState: 2 }, panel => panel.setPowerOnState(0), { powerOnState: 0 }],
  ['the mode', { mode: 0 }, panel => panel.setMode(1), { mode: 1 }],
  ['the direction', { direction: 1 }, panel => panel.setDirection(true), { direction: 0 }],
  ['the end of a program', programStatus(9), panel => panel.stopProgram(), { ai: [] }],
  ['the end of a loop', { lop: ['ON', 61, 2] }, panel => panel.stopLoop(), { lop: [] }],
];
test.each(settings.flatMap(setting => (['single', 'card'] as const).map(device => [device, ...setting] as const)))(
  '%s panel: says if the device misses %s, even if an unrelated report arrives',
  async (device, _, before, change, after) => {
    const { screen, panel, report } = openPanel[device](before);
    change(panel);
    report(before);
    await advanceTime(9000);
    expect([screen.busy.state.kaiGuanZheZhao, takeToast()]).toEqual([true, undefined]);
    await advanceTime(1000);
    expect([screen.busy.state.kaiGuanZheZhao, takeToast()]).toEqual([false, 'Operation timeout']);
    change(panel);
    report(after);
    expect(screen.busy.state.kaiGuanZheZhao).toBe(false);
  },
);

test.each(['single', 'card'] as const)('%s panel: says if the device misses a hold time', async device => {
  const { panel, report } = openPanel[device]({ holdTime: 20 });
  saveHoldTime('7')(panel);
  await advanceTime(3000);
  expect(takeToast()).toBeUndefined();
  report({ holdTime: 20 });
  expect(takeToast()).toBe('Operation timeout');
  saveHoldTime('7')(panel);
  report({ holdTime: 70 });
  await advanceTime(10_000);
  expect(takeToast()).toBeUndefined();
});

test('counts down the time of a loop until the screen closes', async () => {
  const { screen, panel } = openPanel.card({ lop: ['ON', 61, 2] });
  await advanceTime(2000);
  screen.unmount();
  await advanceTime(2000);
  expect(panel.loopTime.text).toBe('00:00:59');
});

test.each([
  ['single', '{"method":"insh_time","param":70}'],
  ['card', '{"method":"insh_time","param":[1,70]}'],
] as const)('%s panel: keeps a typed hold time after a report and after a tap on the inching switch', (host, text) => {
  const { panel, report } = openPanel[host]({ holdTime: 20 });
  const { inching } = panel;
  inching.open();
  report({ holdTime: 40 });
  expect(inching.form.values.baoChiShiJian).toBe('4.0');
  inching.changeHoldTime('07');
  inching.jiDianQiZiSuoKaiGuan(false);
  report({ holdTime: 40 });
  expect([inching.state.isOn, inching.form.values.baoChiShiJian]).toEqual([false, '7']);
  inching.jiDianQiZiSuoUpdate();
  expect(takeCommands().at(-1)).toBe(`APPWT 1 ${text}`);
});

test.each<[ListName, string, object, number, number]>([
  ['timers', 'DingShiList', {}, 5, 4],
  ['loops', 'XunHuanList', {}, 6, 5],
  ['sequences', 'AIXuLie', { isOFF: true }, 4, 1],
  ['curves', 'ScanList', { isOFF: true }, 4, 2],
  ['intervals', 'AreaList', { isOFF: true }, 4, 3],
])('the tile for %s opens the list with its parameters', async (list, route, more, single, card) => {
  for (const [host, macAddress, wenDuParam, current] of [
    ['single', mac, createDeviceReport({ power: 0 }).param, single],
    ['card', `${mac}_2`, createChannelReport({ power: 0 }), card],
  ] as const) {
    const { screen, panel } = openPanel[host]({ power: 0 });
    sendReport({ method: 'rAiTotal', param: [1, 2, 3, 4, 5, 6].map(n => [n, 20]) });
    await flushPromises();
    panel.openList(list);
    const count = { current, total: host === 'card' && 'isOFF' in more ? 10 : 20 };
    expect(screen.navigation.openedRoutes).toEqual([
      [
        `SheBeiCaoZuoIndexWenDuCaoZuo${route}Screen`,
        { macAddress, wenDuParam, fixNumber: 1, count, unit: 'C', ...more },
      ],
    ]);
  }
});

test.each(['single', 'card'] as const)(
  '%s panel: a second tap switches back, even if an older report has arrived since the first',
  device => {
    const { panel, report } = openPanel[device](programStatus(9));
    for (const tap of ['toggleRelay', 'toggleDelay', 'togglePause'] as const) {
      panel[tap]();
      report(programStatus(9));
      panel[tap]();
      const params = takeCommands().map(step => /[01](?=\D*,"time)/.exec(step)?.[0]);
      expect(params, tap).toEqual(['1', '0']);
    }
  },
);

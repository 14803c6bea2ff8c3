import { expect, test } from 'vitest';

import { emit } from '../../../shell/events';
import { takeToast } from '../../../testing/mocks';
import {
  channelReport,
  type Changes,
  command,
  mocks,
  enterValue,
  openers,
  mac,
  advanceTime,
  program,
  deviceReport,
  sendReport,
  takeCommands,
  setUpRegulatorTests,
} from '../../../testing/regulator';
import type { ListName } from '../status';
import type { Panel } from './Panel';
import type { ValueName } from './values';

setUpRegulatorTests();

const saveKeepTime = (text?: string) => (panel: Panel) => {
  panel.inching.open();
  takeCommands();
  if (text !== undefined) panel.inching.changeKeepTime(text);
  panel.inching.jiDianQiZiSuoUpdate();
};

const alarmToast = 'In alarm or emergency stop state, the relay cannot be operated';
const powerOffToast = 'Cannot operate when powered off';
/** What goes out as "method value", or the toast, or nothing: on the single screen, and on a card where that differs. */
// prettier-ignore
const samples: [Changes, (panel: Panel) => void, string, string?][] = [
  [{ power: 0, fault: 2 }, panel => panel.setMode(2), 'oprate 2'],
  [{}, panel => panel.switchRelay(), 'relay 1'],
  [{ output: '1', shutdown: 1 }, panel => panel.switchRelay(), 'relay 0'],
  [{ fault: 2 }, panel => panel.switchRelay(), 'relay 1', alarmToast],
  [{ fault: 3, shutdown: 1, power: 0 }, panel => panel.switchRelay(), alarmToast],
  [{ power: 0 }, panel => panel.switchRelay(), powerOffToast],
  [{ all: 0 }, panel => panel.switchRelay(), 'relay 1', powerOffToast],
  [{ kind: 7 }, panel => panel.setDirection(false), 'mode 1'],
  [{ kind: 0 }, panel => panel.setDirection(false), '', 'mode 1'],
  [{ kind: 2 }, panel => panel.setDirection(true), 'mode 0'],
  [{}, panel => panel.switchDelay(), 'sw_dly 1'],
  [{ delayOn: 1 }, panel => panel.switchDelay(), 'sw_dly 0'],
  [{}, panel => panel.setPowerOn(0), 'poweron 0'],
  [{}, enterValue('first', '25.0'), 'stemp 25.0'],
  [{}, enterValue('second', '-5.'), 'btemp -5'],
  [{}, enterValue('delay', '9999'), 'delay 9999'],
  [{}, enterValue('first', '-'), 'Cannot be empty'],
  [program(9), panel => panel.pauseProgram(), 'AiPause [1]', 'AiPause 1'],
  [program(9, 1), panel => panel.pauseProgram(), 'AiPause [0]', 'AiPause 0'],
  [program(9, '1'), panel => panel.pauseProgram(), 'AiPause [1]', 'AiPause 0'],
  [program(9), panel => panel.stopProgram(), 'AiStop [1]', 'AiStop 1'],
  [{}, panel => [panel.pauseProgram(), panel.stopProgram()], 'AiStop [1]', 'AiStop 1'],
  [{}, panel => panel.stopLoop(), 'CircleStop [1]', 'CircleStop 1'],
  [{}, panel => panel.inching.jiDianQiZiSuoKaiGuan(false), 'insh_sw 0'],
  [{ inching: 0 }, saveKeepTime(), 'insh_time 15'],
  [{}, saveKeepTime('2.55'), 'insh_time 25'],
  [{}, saveKeepTime('.29'), 'insh_time 2'],
  [{}, saveKeepTime(''), 'insh_time 0'],
  [{}, saveKeepTime('-1.5'), 'insh_time 0'],
  [{ keepTime: null }, saveKeepTime(), ''],
  [{ inching: null }, saveKeepTime('1'), ''],
];

test.each(
  samples.flatMap(([changes, action, single, card = single]) => [
    ['single', single, changes, action] as const,
    ['card', card, changes, action] as const,
  ]),
)('%s: "%s" in %j', (device, outcome, changes, action) => {
  const { screen, panel } = openers[device](changes);
  action(panel);
  const [, method, value] = /^(\w+) ([-\d.[\]]+)$/.exec(outcome) ?? [];
  const param = device === 'card' ? `[1,${value}]` : value!;
  const isPlain = method?.startsWith('insh');
  const text = isPlain ? `APPWT 1 {"method":"${method}","param":${param}}` : command(method!, param);
  expect([takeCommands(), takeToast() ?? '', screen.busy.state.kaiGuanZheZhao]).toEqual(
    method ? [[text], '', !isPlain] : [[], outcome, false],
  );
});

test.each([
  ['single', '25.0'],
  ['card', '[1,25.0]'],
] as const)('%s: a command in an outage goes out once with the value of the tap, or never', async (device, param) => {
  const { panel } = openers[device]();
  const commands = () => takeCommands().filter(step => /stemp|btemp/.test(step));
  Object.assign(mocks.broker, { isUp: false, isReachable: false });
  enterValue('second', '3')(panel);
  await advanceTime();
  mocks.broker.isReachable = true;
  enterValue('first', '25.0')(panel);
  await advanceTime();
  emit('mqttChongLian');
  expect(commands()).toEqual([command('stemp', param)]);
});

test.each<[Changes, ValueName, number, string]>([
  [{ kind: 2 }, 'first', 20, 'Start 20.0℃ 3'],
  [{ kind: 3, unit: 'F' }, 'second', 0, 'Back 0.0℉ 3'],
  [{ kind: 4, unit: 'K' }, 'second', NaN, '-- % 3'],
  [{}, 'delay', 0, 'Delay 0s 4'],
])('in %j the keypad of %s opens on %d as "%s"', (changes, name, value, shown) => {
  const { panel } = openers.card(changes);
  panel.openKeypad(name, value);
  const row = panel.options.keypad.state.request!;
  expect(`${row.title} ${row.value}${row.unit} ${row.maxIntegerDigits}`).toBe(shown);
});

test.each([
  ['single', ['00:02:03', '00:02:05', '00:01:58', '00:01:58', '00:01:30', '00:01:28', undefined, undefined]],
  ['card', ['00:02:03', '00:02:03', '00:01:58', '00:00:00', '00:01:30', '00:01:28', '00:00:00', undefined]],
] as const)('%s: the time of a program follows its reports', async (device, texts) => {
  const { panel, report } = openers[device]();
  const steps = [program(125), program(125), program(120), program(0), program(90, '1'), program(90), program('x'), {}];
  const seen = [];
  for (const [n, changes] of steps.entries()) {
    report(changes);
    await advanceTime(n === 1 ? 0 : 2000);
    seen.push(panel.programTime.text);
  }
  expect(seen).toEqual(texts);
});

test('a loop counts down until its screen closes', async () => {
  const { screen, panel } = openers.card({ lop: ['ON', 61, 2] });
  await advanceTime(2000);
  screen.unmount();
  await advanceTime(2000);
  expect(panel.loopTime.text).toBe('00:00:59');
});

test.each([
  ['single', '{"method":"insh_time","param":70}'],
  ['card', '{"method":"insh_time","param":[1,70]}'],
] as const)('%s: neither a report nor the switch beside it takes away a keep time that was typed', (host, text) => {
  const { panel, report } = openers[host]({ keepTime: 20 });
  const { inching } = panel;
  inching.open();
  report({ keepTime: 40 });
  expect(inching.form.values.baoChiShiJian).toBe('4.0');
  inching.changeKeepTime('07');
  inching.jiDianQiZiSuoKaiGuan(false);
  report({ keepTime: 40 });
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
])('the tile of %s opens its list', async (list, route, more, single, card) => {
  for (const [host, macAddress, wenDuParam, current] of [
    ['single', mac, deviceReport({ power: 0 }).param, single],
    ['card', `${mac}_2`, channelReport({ power: 0 }), card],
  ] as const) {
    const { screen, panel } = openers[host]({ power: 0 });
    sendReport({ method: 'rAiTotal', param: [1, 2, 3, 4, 5, 6].map(n => [n, 20]) });
    await advanceTime();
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

test.each(['single', 'card'] as const)('%s: what was under way does not turn a quick second tap round', device => {
  const { panel, report } = openers[device](program(9));
  for (const tap of ['switchRelay', 'switchDelay', 'pauseProgram'] as const) {
    panel[tap]();
    report(program(9));
    panel[tap]();
    const params = takeCommands().map(step => /[01](?=\D*,"time)/.exec(step)?.[0]);
    expect(params, tap).toEqual(['1', '0']);
  }
});

import { expect, test } from 'vitest';

import { emit } from '../../../shell/events';
import { toasted } from '../../../testing/desk';
import {
  arrayOf,
  type Changes,
  command,
  desk,
  enter,
  hosts,
  mac,
  pass,
  program,
  pushOf,
  say,
  sent,
  testRegulator,
} from '../../../testing/regulator';
import type { ListName } from '../status';
import type { Panel } from './Panel';
import type { ValueName } from './values';

testRegulator();

const keep = (text?: string) => (panel: Panel) => {
  panel.inching.open();
  sent();
  if (text !== undefined) panel.inching.type(text);
  panel.inching.jiDianQiZiSuoUpdate();
};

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
  [{ kind: 7 }, panel => panel.setDirection(false), 'mode 1'],
  [{ kind: 0 }, panel => panel.setDirection(false), '', 'mode 1'],
  [{ kind: 2 }, panel => panel.setDirection(true), 'mode 0'],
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
  [{}, panel => [panel.pauseProgram(), panel.stopProgram()], 'AiStop [1]', 'AiStop 1'],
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
  Object.assign(desk.broker, { up: false, reachable: false });
  enter('second', '3')(panel);
  await pass();
  desk.broker.reachable = true;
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
  const steps = [program(125), program(125), program(120), program(0), program(90, '1'), program(90), program('x'), {}];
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
  ['single', '{"method":"insh_time","param":70}'],
  ['card', '{"method":"insh_time","param":[1,70]}'],
] as const)('%s: neither a report nor the switch beside it takes away a keep time that was typed', (host, text) => {
  const { panel, report } = hosts[host]({ keepTime: 20 });
  const { inching } = panel;
  inching.open();
  report({ keepTime: 40 });
  expect(inching.form.shown.baoChiShiJian).toBe('4.0');
  inching.type('07');
  inching.jiDianQiZiSuoKaiGuan(false);
  report({ keepTime: 40 });
  expect([inching.state.isOn, inching.form.shown.baoChiShiJian]).toEqual([false, '7']);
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

test.each(['single', 'card'] as const)('%s: what was under way does not turn a quick second tap round', host => {
  const { panel, report } = hosts[host](program(9));
  for (const tap of ['switchRelay', 'switchDelay', 'pauseProgram'] as const) {
    panel[tap]();
    report(program(9));
    panel[tap]();
    const params = sent().map(step => /[01](?=\D*,"time)/.exec(step)?.[0]);
    expect(params, tap).toEqual(['1', '0']);
  }
});

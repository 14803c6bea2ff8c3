import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import { speak } from '../../../shell/i18n';
import { mqttClient, mqttInit } from '../../../shell/links/mqtt';
import { brokerSteps, testBroker, testPlace, toasted } from '../../../testing/desk';
import { linkedRadio, mac, statusOf, timeless } from '../../../testing/supply';
import type { SidePageParams } from '../params';
import { ChargingScreen, modes } from './ChargingScreen';

const [small, big] = [24_576, 24_577];
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const steps = () => brokerSteps(mac).map(timeless);
let broker: ReturnType<typeof testBroker>;

beforeEach(() => {
  vi.useFakeTimers();
  speak('en');
  toasted();
  broker = testBroker();
});

function open(name: keyof typeof modes, params: Partial<SidePageParams> = {}) {
  const place = testPlace<SidePageParams>({ macAddress: mac, powerReadParam: statusOf(small), connType: 3, ...params });
  const page = new ChargingScreen(place, modes[name]);
  page.begin();
  onTestFinished(() => page.end());
  const { settings, methods } = page.mode;
  return {
    page,
    place,
    settings,
    reply: (param: unknown) => broker.say(`PROWT${mac}`, JSON.stringify({ method: methods.reply, param })),
    shown: () => settings.map(setting => `${page.textOf(setting) ?? '--'} ${page.isOn(setting) ?? '--'}`).join(' '),
    covered: () => page.busy.state.kaiGuanZheZhao,
    save() {
      steps();
      page.handleSave();
      return steps();
    },
  };
}

// prettier-ignore
test.each<[keyof typeof modes, number, unknown[], string, string[], string, string]>([
  // page, model, reply, shown, typed into each field, shown then, saved
  ['battery', big, [80, 1, 1100, 1], '0.80 true 11.00 true', [], '0.80 true 11.00 true', '[80,1,1100,1]'],
  ['battery', small, [800, 0, 1250, 2, 9], '0.800 false 12.50 false', ['12.3456', 'x1..1.3y'], '12.345 false 1.10 false', '[12345,0,110,2,9]'],
  ['battery', small, [800, 1, 1250, 0], '0.800 true 12.50 false', ['.5678', '11.2'], '0.568 true 11.20 false', '[568,1,1120,0]'],
  ['battery', big, ['80', '1', 1100, 1], '0.80 true 11.00 true', ['', '.'], '0 true 0.00 true', '[0,1,0,1]'],
  ['mppt', big, [57, 1, 9], '0.57 true', [], '0.57 true', '[57,1]'],
  ['mppt', small, [95, 2], '0.95 false', ['0.7'], '0.70 false', '[70,0]'],
  ['mppt', small, [95, 0], '0.95 false', ['1'], '1.00 false', '[100,0]'],
  ['mppt', small, [95, 1], '0.95 true', [''], '0.80 true', '[80,1]'],
])('%s, model %i: %j', (name, model, param, before, typed, after, saved) => {
  const { page, place, settings, reply, shown, save } = open(name, { powerReadParam: statusOf(model) });
  const { read, write } = modes[name].methods;
  expect(steps()).toEqual(['+PROWT 0', `APPWT 1 {"method":"${read}","param":0,"time":T}`]);
  reply(param);
  expect(shown()).toBe(before);
  typed.forEach((text, n) => page.type(settings[n]!, text));
  expect(save()).toEqual([`APPWT 1 {"method":"${write}","param":${saved},"time":T}`]);
  expect([shown(), toasted(), save(), place.closed]).toEqual([after, undefined, [], 1]);
});

test.each(['0.69', '1.01'])('a ratio of %s is refused, also where the tap on Save ends its edit first', async typed => {
  const { page, place, settings, reply, shown, save } = open('mppt');
  reply([95, 1]);
  for (const leftFirst of [false, true]) {
    page.type(settings[0]!, typed);
    if (leftFirst) page.endEdit(settings[0]!);
    expect([save(), toasted(), shown(), place.closed]).toEqual([[], 'between 0.7~1.0', '0.80 true', 0]);
    await pass(1000);
  }
  page.flip(settings[0]!);
  expect(save()[0]).toContain('[80,0]');
});

test.each([
  ['battery', false, '-- -- -- --'],
  ['mppt', true, '-- --'],
] as const)('%s: without its record nothing is entered, and Save asks again', (name, coveredByStatus, unknown) => {
  const { page, place, settings, reply, shown, save, covered } = open(name);
  broker.say(`PROWT${mac}`, '{"method":"pw_return","param":[1,1,1,1]}');
  expect(covered()).toBe(coveredByStatus);
  for (const param of [undefined, [], ['a', 'b', 'c', 'd']]) {
    reply(param);
    page.type(settings[0]!, '0.9');
    page.flip(settings[0]!);
    expect([shown(), covered()]).toEqual([unknown, false]);
    expect([save(), covered(), place.closed]).toEqual([[expect.stringContaining('"method":"R')], true, 0]);
  }
});

test('the cut-off current waits for the model class, and goes back as it came', async () => {
  const firstStatus = new Promise<number[]>(resolve => setTimeout(resolve, 100, statusOf(big)));
  const [first, second] = [open('battery', { firstStatus }), open('battery', { firstStatus })];
  first.reply([80, 1, 1100, 1]);
  first.page.type(first.settings[0]!, '5');
  expect([first.shown(), first.save()[0]]).toEqual(['-- true 11.00 true', expect.stringContaining('[80,1,1100,1]')]);
  await pass(100);
  second.page.type(second.settings[0]!, '5');
  expect(second.save()[0]).toContain('[500,1,1100,1]');
});

test('what another phone saves meanwhile changes only what was not changed here', () => {
  const { page, settings, reply, shown, save } = open('battery');
  reply([800, 1, 1100, 1, 5]);
  page.type(settings[0]!, '1.2');
  page.flip(settings[1]!);
  reply([900, 0, 1200, 1, 6]);
  expect([shown(), save()[0]]).toEqual(['1.2 false 12.00 false', expect.stringContaining('[1200,0,1200,0,6]')]);
});

test("two phones at two slaves of a master: each shows its own slave's record, and saves it there or nowhere", async () => {
  // With chance itself one pair in thirty needs longer than the test waits.
  let chance = 0;
  vi.spyOn(Math, 'random').mockImplementation(() => (chance = (chance + 0.37) % 1));
  const stored: Record<number, number[]> = { 2: [10, 0, 1100, 0], 7: [3300, 0, 1200, 0] };
  const phones = [2, 7].map(addr => open('battery', { addr, powerReadParam: statusOf(big) }));
  let named = 0;
  /** Both hear all that the master says. It has one voice, and hands on to the slave that was named last. */
  async function live(ms: number) {
    for (let gone = 0; gone < ms; gone += 100) {
      for (const { text } of broker.sent.splice(0)) {
        const { method, add, param } = JSON.parse(text) as { method: string; add?: number; param: number[] };
        named = add ?? named;
        if (method === 'Wbat') stored[named] = param;
        const answer = JSON.stringify({ method: 'bat', param: stored[named] });
        if (method !== 'find') setTimeout(() => broker.say(`PROWT${mac}`, answer), 250);
      }
      await pass(100);
    }
  }
  const inSight = () => phones.map(({ shown }) => shown());
  const own = ['0.10 false 11.00 false', '33.00 false 12.00 false'];
  await live(500);
  expect(inSight()).toEqual(Array(2).fill('-- -- -- --'));
  for (const { page } of phones) page.handleSave();
  expect(phones.map(({ place }) => place.closed)).toEqual([0, 0]);
  await live(20_000);
  expect(inSight()).toEqual(own);

  const [here, there] = phones;
  there!.page.handleSave();
  await live(5000);
  here!.page.flip(here!.settings[0]!);
  here!.page.handleSave();
  await live(1000);
  expect(stored).toEqual({ 2: [10, 1, 1100, 0], 7: [3300, 0, 1200, 0] });
});

test('a record that was lost is asked for again, though another report has lowered the cover', async () => {
  const { reply, shown, covered } = open('battery');
  broker.say(`PROWT${mac}`, '{"method":"pw_return","param":[1]}');
  steps();
  await pass(10_000);
  expect([covered(), steps()]).toEqual([false, Array(2).fill(expect.stringContaining('Rbat'))]);
  reply([800, 1, 1100, 1]);
  await pass(60_000);
  expect([shown(), steps()]).toEqual(['0.800 true 11.00 true', []]);
});

test('it reads when an outage is over, and its Save outlives it', async () => {
  Object.assign(broker, { up: false, reachable: false });
  const { page, place, reply, covered } = open('mppt');
  await pass();
  broker.reachable = true;
  mqttInit();
  await pass();
  expect([covered(), steps()]).toEqual([true, ['+PROWT 0', expect.stringContaining('Rmppt')]]);
  reply([85, 1]);

  broker.up = false;
  vi.spyOn(mqttClient, 'connect').mockImplementationOnce(() => Promise.resolve().then(() => void (broker.up = true)));
  page.handleSave();
  expect([steps(), place.closed]).toEqual([[], 1]);
  await pass();
  expect(steps()).toEqual(['APPWT 1 {"method":"Wmppt","param":[85,1],"time":T}']);
});

test.each([true, false])('over Bluetooth it stays there, whether the link holds (%s) or not', async holds => {
  const radio = linkedRadio();
  const { page, settings, save, covered } = open('battery', { connType: 2 });
  await pass();
  radio.say('id', '{"method":"pw_return","param":[]}');
  expect([covered(), steps()]).toEqual([true, ['+PROWT 0']]);
  radio.say('id', '{"method":"bat","param":[800,1,1100,1]}');
  page.flip(settings[1]!);
  radio.say('id', '{"method":"bat","param":[800,1,1100,1]}');
  if (!holds) radio.lose('id');
  expect([covered(), save()]).toEqual([false, []]);
  await pass();
  const read = '{"method":"Rbat","param":0,"time":T}';
  const written = holds ? ['{"method":"Wbat","param":[800,1,1100,0],"time":T}'] : [];
  expect([radio.written.map(([, text]) => timeless(text)), radio.links.size]).toEqual([
    [read, read, ...written],
    Number(holds),
  ]);
});

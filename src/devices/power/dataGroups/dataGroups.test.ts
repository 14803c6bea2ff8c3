import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import { speak } from '../../../shell/i18n';
import { mqttInit } from '../../../shell/links/mqtt';
import { brokerSteps, testBroker, testPlace, toasted } from '../../../testing/desk';
import { testBluetooth, testLan } from '../../../testing/radios';
import { linkedRadio, mac, statusOf, supplyBeneath } from '../../../testing/supply';
import { type DataGroupForm, generations } from '../../kit/dataGroups/DataGroupForm';
import { fieldText, fieldUnit, groupFields, type TypedField } from '../../kit/dataGroups/groupRecord';
import type { SidePageParams } from '../params';
import { DataGroupEditor } from './DataGroupEditor';

const [small, big] = [24_576, 24_577];
const stored = [1200, 1500, 1000, 1500, 1600, 1500, 0, 0, 0, 0, 80, 0, 7];
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const held = (form: DataGroupForm) => Object.values(form.state.values.shown);
let broker: ReturnType<typeof testBroker>;

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'log').mockReturnValue();
  speak('en');
  toasted();
  broker = testBroker();
});

function open(generation: keyof typeof generations, params: Partial<SidePageParams> = {}) {
  const place = testPlace<SidePageParams>({ macAddress: mac, powerReadParam: statusOf(small), ...params });
  const editor = new DataGroupEditor(place, generations[generation]);
  editor.begin();
  onTestFinished(() => editor.end());
  const { form } = editor;
  const topic = generations[generation].topics.reply + mac;
  const reply = (param: unknown, status = 1) =>
    broker.say(topic, JSON.stringify({ method: 'gp_return', param, status }));
  return {
    form,
    reply,
    shown: (field: TypedField) => fieldText(form.group, field) + fieldUnit(form.group, field),
    /** The texts of one Submit, once the supply has told the group anew. */
    async submit(news?: unknown) {
      brokerSteps(mac);
      form.xiuGaiShuJuZu();
      const asked = brokerSteps(mac).length > 0;
      if (asked) reply(news ?? Object.values(form.state.values.told));
      if (asked && news) {
        await pass(3000);
        brokerSteps(mac);
        reply(news);
      }
      await pass();
      return brokerSteps(mac).filter(step => step.includes('ground'));
    },
  };
}

// prettier-ignore
test.each<[number, TypedField, number, string, string, string, string | undefined, number]>([
  // model, field, raw in, shown, the keypad's start and digits, typed, its unit, raw out
  [small, 'V-SET', 500, '05.00V', '5.00 3.2', '-5', undefined, -500],
  [big, 'S-OVP', 6200, '62.00V', '62.00 3.2', '1.15', undefined, 115],
  [small, 'I-SET', 1234, '1.234A', '1.234 1.3', '5', undefined, 5000],
  [big, 'I-SET', 234, '02.34A', '2.34 2.2', '5', undefined, 500],
  [small, 'S-OPP', 5000, '500.0W', '500.0 3.1', '15.5', undefined, 155],
  [big, 'S-OPP', 5000, '5000.0W', '5000 4.0', '15', undefined, 15],
  [small, 'S-OAH', 1500, '1.500Ah', '1.500 5.3', '1.235', undefined, 1235],
  [big, 'S-OAH', 1500, '15.00Ah', '15.00 5.3', '1.235', undefined, 124],
  [small, 'S-OWH', 1_000_000, '10.00KWh', '10.00 5.3', '10.00', undefined, 1_000_000],
  [small, 'S-OWH', 999_999, '9999.99Wh', '9999.99 5.3', '12.345', undefined, 1235],
  [big, 'S-OWH', 100_000, '10.0KWh', '10.0 5.3', '12.345', 'Wh', 123],
  [big, 'S-OWH', 99_999, '9999.9Wh', '9999.9 5.3', '12.345', 'KWh', 123_450],
  [small, 'S-OHP_H', 0, '0h', '0 2.0', '0', undefined, 0],
  [small, 'S-OHP_M', 5, '5m', '5 2.0', '-', undefined, 5],
  [small, 'S-ETP', 60, '60ºC', '60 8.0', '85', undefined, 85],
])('model %i, %s: %i reads %s', async (model, field, raw, text, start, typed, unit, out) => {
  const { form, reply, shown, submit } = open('second', { powerReadParam: statusOf(model) });
  const withValue = (value: number) => Object.assign([...stored], { [groupFields.indexOf(field)]: value });
  reply(withValue(raw));
  form.edit(field);
  const { value, maxIntegerDigits, decimalPlaces } = form.keypad.state.row!;
  expect([shown(field), `${value} ${maxIntegerDigits}.${decimalPlaces}`]).toEqual([text, start]);
  form.keypad.handleConfirm(typed, unit);
  expect((await submit())[0]).toBe(`APPWT 1 {"ground": 0,"param":[${withValue(out).join(',')}]}`);
});

const [success, failure] = ['Operation success', 'Operation failed'];
test.each([
  ['classic', 'PowerGDReturn', 'PowerGDRead', 'PowerGDWrite', failure],
  ['second', 'PROWT', 'APPWT', 'APPWT', success],
] as const)(
  '%s: only a group that was read is written, and it is a success when that comes back',
  async (name, back, read, write, refused) => {
    const { form, reply, shown, submit } = open(name);
    expect(brokerSteps(mac)).toEqual([`+${back} 1`, `${read} 1 {"ground": 0}`]);
    form.edit('V-SET');
    expect([shown('V-SET'), form.keypad.state.row, await submit(), toasted()]).toEqual(['--V', undefined, [], failure]);

    reply(stored);
    form.select(2);
    expect([brokerSteps(mac), toasted()]).toEqual([[`${read} 1 {"ground": 2}`], undefined]);
    expect([shown('V-SET'), await submit(), toasted()]).toEqual(['12.00V', [], failure]);
    reply(stored);

    const sent = stored.with(11, 1);
    for (const [told, status, result] of [
      [sent, 1, success],
      [sent, 0, refused],
      // It counts in binary fractions; has a limit; has missed the write, also where that was a switch alone.
      [sent.with(0, 1199), 1, success],
      [sent.with(0, 1100), 1, failure],
      [stored, 1, failure],
    ] as const) {
      form.select(2);
      reply(stored);
      form.flipPowerOn();
      expect([toasted(), await submit()]).toEqual([
        undefined,
        [`${write} 1 {"ground": 2,"param":[1200,1500,1000,1500,1600,1500,0,0,0,0,80,1,7]}`, `${read} 1 {"ground": 2}`],
      ]);
      reply('nothing', 0);
      broker.say(`PROWT${mac}`, '{"method":"pw_return","param":[1]}');
      expect([shown('V-SET'), toasted()]).toEqual(['12.00V', undefined]);
      reply(told, status);
      reply(told);
      await pass(1000);
      reply(told);
      expect([toasted(), held(form)]).toEqual([result, told]);
    }
  },
);

test('what another phone has saved since stays, and what it reads meanwhile never gets into the group', async () => {
  const { form, reply, submit } = open('second');
  reply(stored);
  form.flipPowerOn();
  const [lower, other] = [stored.with(3, 850), stored.with(0, 700)];
  expect(await submit(lower)).toEqual([`APPWT 1 {"ground": 0,"param":[${lower.with(11, 1).join(',')}]}`, read(0)]);
  reply(lower.with(11, 1));
  expect(toasted()).toBe(success);

  form.flipPowerOn();
  form.xiuGaiShuJuZu();
  // On a slow line the own answer takes its time, and the other phone may ask twice.
  for (const param of [other, other, lower.with(11, 1)]) {
    reply(param);
    await pass(1000);
  }
  await pass(5000);
  expect(brokerSteps(mac)).toEqual([read(0), read(0)]);
  reply(lower.with(11, 1));
  await pass(1000);
  expect(brokerSteps(mac)[0]).toBe(`APPWT 1 {"ground": 0,"param":[${lower.join(',')}]}`);
});

test('a silent supply gets no write later on', async () => {
  const { form, reply } = open('second');
  reply(stored);
  form.flipPowerOn();
  form.xiuGaiShuJuZu();
  await pass(10_000);
  const said = toasted();
  reply(stored);
  await pass(5000);
  expect([said, brokerSteps(mac).filter(step => step.includes('param')), held(form)[11]]).toEqual([
    'Operation timeout',
    [],
    1,
  ]);
});

const read = (group: number) => `APPWT 1 {"ground": ${group}}`;

test('a quick hand sees the group that it tapped last, and a silent supply is asked until it has told', async () => {
  const { form, reply, submit } = open('second');
  reply(stored);
  for (const group of [2, 3, 4]) form.select(group);
  for (const volts of [200, 300]) reply(stored.with(0, volts));
  expect([held(form), await submit(), toasted()]).toEqual([stored, [], failure]);
  reply(stored.with(0, 400));
  await pass(60_000);
  expect([held(form)[0], brokerSteps(mac)]).toEqual([400, []]);

  form.select(5);
  form.select(6);
  reply(stored.with(0, 600));
  await pass(6000);
  expect([held(form)[0], brokerSteps(mac)]).toEqual([400, [read(5), read(6), read(6)]]);
  await pass(10_000);
  reply(stored.with(0, 600));
  expect([held(form)[0], brokerSteps(mac)]).toEqual([600, [read(6), read(6)]]);
});

test('two phones: what the other reads is passed over, and at the same time each still gets its own', async () => {
  let last = 0;
  vi.spyOn(Math, 'random').mockImplementation(() => (last = (last + 0.37) % 1));
  const phones = [open('second'), open('second')];
  const groups = Array.from({ length: 10 }, (_, group) => stored.with(0, 100 * group));
  /** Both hear all that the supply says. Gives what they tell their users. */
  async function live(ms: number) {
    const said: unknown[] = [];
    for (let gone = 0; gone < ms; gone += 100) {
      for (const { text } of broker.sent.splice(0)) {
        const { ground, param } = JSON.parse(text) as { ground: number; param?: number[] };
        const answer = JSON.stringify({ method: 'gp_return', param: (groups[ground] = param ?? groups[ground]!) });
        setTimeout(() => broker.say(`PROWT${mac}`, answer), 250);
      }
      await pass(100);
      said.push(toasted());
    }
    return said.filter(Boolean);
  }
  const inSight = () => phones.map(({ form }) => held(form)[0]! / 100);
  const mark = (...marks: number[]) => marks.forEach((group, phone) => phones[phone]!.form.select(group));
  await live(10_000);
  mark(1);
  await live(5000);
  expect(inSight()).toEqual([1, 0]);

  mark(4, 7);
  await live(500);
  for (const { form } of phones) {
    form.xiuGaiShuJuZu();
    expect(toasted()).toBe(failure);
  }
  await live(15_000);
  expect(inSight()).toEqual([4, 7]);

  for (const { form } of phones) {
    form.flipPowerOn();
    form.xiuGaiShuJuZu();
    await pass(100);
  }
  expect(new Set(await live(15_000))).toEqual(new Set([success]));
  expect([inSight(), groups[4]![11], groups[7]![11]]).toEqual([[4, 7], 1, 1]);
  brokerSteps(mac);
  await live(60_000);
  expect(brokerSteps(mac)).toEqual([]);

  // The second one leafs through all groups, again and again.
  const seconds: string[] = [];
  for (let second = 0; second < 40; second++) {
    phones[1]!.form.select(second % 10);
    if (second === 3) phones[0]!.form.select(5);
    await live(1000);
    seconds.push(phones[0]!.form.isRead ? `M${inSight()[0]}` : '--');
  }
  expect(seconds.slice(11)).toEqual(Array(29).fill('M5'));
});

test('a short record goes back as short; one with a text or a fraction in it does not', async () => {
  const { form, reply, shown, submit } = open('classic');
  reply([1200, 1500]);
  form.edit('S-OAH');
  form.flipPowerOn();
  expect([shown('S-OAH'), form.keypad.state.row, (await submit())[0]]).toEqual([
    '--Ah',
    undefined,
    'PowerGDWrite 1 {"ground": 0,"param":[1200,1500]}',
  ]);
  reply([1200, 1500]);
  toasted();
  for (const odd of ['--', 1.5, null]) {
    reply([1200, odd]);
    expect([await submit([1200, odd]), toasted()]).toEqual([[], 'Operation failed']);
  }
});

test('opened before the first report, currents and the unit wait for it', async () => {
  testBluetooth();
  testLan();
  const supply = supplyBeneath();
  supply.openDataGroups();
  const { form, reply, shown, submit } = open('second', supply.place.opened[0]![1]);
  reply(stored);
  form.edit('S-OCP');
  const fields = ['V-SET', 'I-SET', 'S-OCP', 'S-OPP', 'S-OAH', 'S-OWH', 'S-OTP'] as const;
  expect(fields.map(shown).join(' ')).toBe('12.00V --A --A --W --Ah --Wh 80--');
  expect([form.keypad.state.row, (await submit())[0]]).toEqual([undefined, expect.stringContaining(stored.join(','))]);

  broker.say(`PROWT${mac}`, JSON.stringify({ method: 'pw_return', ERR: 0, param: statusOf(big) }));
  await pass();
  expect(fields.map(shown).join(' ')).toBe('12.00V 15.00A 16.00A 1500.0W 0.00Ah 0.0Wh 80ºC');
});

test('an outage: the first read waits, and a write goes out once or never; what was changed then still stands', async () => {
  Object.assign(broker, { up: false, reachable: false });
  const { form, reply } = open('classic');
  await pass();
  broker.reachable = true;
  mqttInit();
  await pass();
  expect(brokerSteps(mac)).toEqual(['+PowerGDReturn 1', 'PowerGDRead 1 {"ground": 0}']);
  reply(stored);

  form.flipPowerOn();
  const sent = held(form);
  for (const reachable of [false, true]) {
    Object.assign(broker, { up: false, reachable });
    form.xiuGaiShuJuZu();
    await pass();
    broker.reachable = true;
    mqttInit();
    await pass();
    if (reachable) reply(stored);
    await pass(1000);
    if (reachable) reply(sent);
    const writes = brokerSteps(mac).filter(step => step.startsWith('PowerGDWrite'));
    expect([writes.length, toasted(), held(form)]).toEqual([Number(reachable), reachable ? success : undefined, sent]);
  }
});

test('opened on Bluetooth it hears there too, and still sends over the broker; a supply may answer on both', async () => {
  const radio = linkedRadio();
  const { form, reply, shown } = open('second', { connType: 2 });
  await pass();
  const overRadio = (param: number[]) => radio.say('id', JSON.stringify({ method: 'gp_return', param }));
  overRadio(stored);
  expect([brokerSteps(mac), radio.written, shown('V-SET')]).toEqual([[read(0), '+PROWT 1', read(0)], [], '12.00V']);
  overRadio(stored);
  for (const group of [1, 2]) form.select(group);
  for (const volts of [100, 200]) for (const tell of [reply, overRadio]) tell(stored.with(0, volts));
  expect(shown('V-SET')).toBe('02.00V');
});

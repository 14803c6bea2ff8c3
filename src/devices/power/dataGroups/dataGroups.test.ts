import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import { alerts, answerAlert } from '../../../shell/alerts';
import { setLanguage } from '../../../shell/i18n';
import { transports } from '../../../shell/links/LanLink';
import { mqttInit } from '../../../shell/links/mqtt';
import {
  takeBrokerCalls,
  mockBroker,
  mockNavigation,
  takeToast,
  clearToasts,
  discardBrokerCalls,
} from '../../../testing/mocks';
import { mockBluetooth, mockLan } from '../../../testing/radios';
import { mockConnectedRadio, mac, createSupplyStatus, openSupplyScreen } from '../../../testing/supply';
import { advanceTime, flushPromises } from '../../../testing/time';
import { type DataGroupForm, supplyGenerations } from '../../kit/dataGroups/DataGroupForm';
import { formatGroupField, groupFieldUnit, groupFields, type EditableField } from '../../kit/dataGroups/groupRecord';
import type { SupplySubpageParams } from '../params';
import { DataGroupEditor } from './DataGroupEditor';

const [smallModel, bigModel] = [24_576, 24_577];
const stored = [1200, 1500, 1000, 1500, 1600, 1500, 0, 0, 0, 0, 80, 0, 7];
const formValues = (form: DataGroupForm) => Object.values(form.state.draft.values);
let broker: ReturnType<typeof mockBroker>;

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'log').mockReturnValue();
  setLanguage('en');
  clearToasts();
  alerts.clear();
  broker = mockBroker();
});

function openEditor(generation: keyof typeof supplyGenerations, params: Partial<SupplySubpageParams> = {}) {
  const navigation = mockNavigation<SupplySubpageParams>({
    macAddress: mac,
    powerReadParam: createSupplyStatus(smallModel),
    ...params,
  });
  const editor = new DataGroupEditor(navigation, supplyGenerations[generation]);
  editor.mount();
  onTestFinished(() => editor.unmount());
  const { form } = editor;
  const topic = supplyGenerations[generation].topics.reply + mac;
  const reply = (param: unknown, status = 1) =>
    broker.deliver(topic, JSON.stringify({ method: 'gp_return', param, status }));
  return {
    form,
    navigation,
    reply,
    formatField: (field: EditableField) => formatGroupField(form.group, field) + groupFieldUnit(form.group, field),
    /**
     * Taps Submit and returns the messages that it sends. The supply replies to the first query with `newGroup`, or
     * else with the values as last reported.
     */
    async submit(newGroup?: unknown) {
      discardBrokerCalls();
      form.xiuGaiShuJuZu();
      const hasQueried = takeBrokerCalls(mac).length > 0;
      if (hasQueried) reply(newGroup ?? Object.values(form.state.draft.reported));
      if (hasQueried && newGroup) {
        await advanceTime(3000);
        discardBrokerCalls();
        reply(newGroup);
      }
      await flushPromises();
      return takeBrokerCalls(mac).filter(step => step.includes('ground'));
    },
  };
}

// prettier-ignore
test.each<[number, EditableField, number, string, string, string, string | undefined, number]>([
  // model, field, raw in, shown, the keypad's start and digits, typed, its unit, raw out
  [smallModel, 'V-SET', 500, '05.00V', '5.00 3.2', '-5', undefined, -500],
  [bigModel, 'S-OVP', 6200, '62.00V', '62.00 3.2', '1.15', undefined, 115],
  [smallModel, 'I-SET', 1234, '1.234A', '1.234 1.3', '5', undefined, 5000],
  [bigModel, 'I-SET', 234, '02.34A', '2.34 2.2', '5', undefined, 500],
  [smallModel, 'S-OPP', 5000, '500.0W', '500.0 3.1', '15.5', undefined, 155],
  [bigModel, 'S-OPP', 5000, '5000.0W', '5000 4.0', '15', undefined, 15],
  [smallModel, 'S-OAH', 1500, '1.500Ah', '1.500 5.3', '1.235', undefined, 1235],
  [bigModel, 'S-OAH', 1500, '15.00Ah', '15.00 5.3', '1.235', undefined, 124],
  [smallModel, 'S-OWH', 1_000_000, '10.00KWh', '10.00 5.3', '10.00', undefined, 1_000_000],
  [smallModel, 'S-OWH', 999_999, '9999.99Wh', '9999.99 5.3', '12.345', undefined, 1235],
  [bigModel, 'S-OWH', 100_000, '10.0KWh', '10.0 5.3', '12.345', 'Wh', 123],
  [bigModel, 'S-OWH', 99_999, '9999.9Wh', '9999.9 5.3', '12.345', 'KWh', 123_450],
  [smallModel, 'S-OHP_H', 0, '0h', '0 2.0', '0', undefined, 0],
  [smallModel, 'S-OHP_M', 5, '5m', '5 2.0', '-', undefined, 5],
  [smallModel, 'S-ETP', 60, '60ºC', '60 8.0', '85', undefined, 85],
])('model %i, %s: shows %i as %s, and writes the typed value', async (model, field, raw, text, start, typed, unit, out) => {
  const { form, reply, formatField, submit } = openEditor('second', { powerReadParam: createSupplyStatus(model) });
  const withValue = (value: number) => Object.assign([...stored], { [groupFields.indexOf(field)]: value });
  reply(withValue(raw));
  form.openKeypad(field);
  const { value, maxIntegerDigits, decimalPlaces } = form.keypad.state.request!;
  expect([formatField(field), `${value} ${maxIntegerDigits}.${decimalPlaces}`]).toEqual([text, start]);
  form.keypad.handleConfirm(typed, unit);
  expect((await submit())[0]).toBe(`APPWT 1 {"ground": 0,"param":[${withValue(out).join(',')}]}`);
});

const [success, failure] = ['Operation success', 'Operation failed'];
test.each([
  ['classic', 'PowerGDReturn', 'PowerGDRead', 'PowerGDWrite', failure],
  ['second', 'PROWT', 'APPWT', 'APPWT', success],
] as const)(
  '%s: writes only a group that was read before, and reports success only if the supply has stored it',
  async (name, replyTopic, readTopic, writeTopic, failureToast) => {
    const { form, reply, formatField, submit } = openEditor(name);
    expect(takeBrokerCalls(mac)).toEqual([`+${replyTopic} 1`, `${readTopic} 1 {"ground": 0}`]);
    form.openKeypad('V-SET');
    expect([formatField('V-SET'), form.keypad.state.request, await submit(), takeToast()]).toEqual([
      '--V',
      undefined,
      [],
      failure,
    ]);

    reply(stored);
    form.selectGroup(2);
    expect([takeBrokerCalls(mac), takeToast()]).toEqual([[`${readTopic} 1 {"ground": 2}`], undefined]);
    expect([formatField('V-SET'), await submit(), takeToast()]).toEqual(['12.00V', [], failure]);
    reply(stored);

    const sent = stored.with(11, 1);
    for (const [reported, status, result] of [
      [sent, 1, success],
      [sent, 0, failureToast],
      // The supply may report a rounding error. In the last two cases, it has limited a value, or the write was lost.
      [sent.with(0, 1199), 1, success],
      [sent.with(0, 1100), 1, failure],
      [stored, 1, failure],
    ] as const) {
      form.selectGroup(2);
      reply(stored);
      form.togglePowerOnState();
      expect([takeToast(), await submit()]).toEqual([
        undefined,
        [
          `${writeTopic} 1 {"ground": 2,"param":[1200,1500,1000,1500,1600,1500,0,0,0,0,80,1,7]}`,
          `${readTopic} 1 {"ground": 2}`,
        ],
      ]);
      reply('nothing', 0);
      broker.deliver(`PROWT${mac}`, '{"method":"pw_return","param":[1]}');
      expect([formatField('V-SET'), takeToast()]).toEqual(['12.00V', undefined]);
      reply(reported, status);
      reply(reported);
      await advanceTime(1000);
      reply(reported);
      expect([takeToast(), formValues(form)]).toEqual([result, reported]);
    }
  },
);

test('keeps what another phone has saved meanwhile, and never writes the values of a group that the other phone reads', async () => {
  const { form, reply, submit } = openEditor('second');
  reply(stored);
  form.togglePowerOnState();
  const [lower, other] = [stored.with(3, 850), stored.with(0, 700)];
  expect(await submit(lower)).toEqual([
    `APPWT 1 {"ground": 0,"param":[${lower.with(11, 1).join(',')}]}`,
    formatReadQuery(0),
  ]);
  reply(lower.with(11, 1));
  expect(takeToast()).toBe(success);

  form.togglePowerOnState();
  form.xiuGaiShuJuZu();
  // On a slow connection, the reply to this phone may arrive after two replies to the other phone.
  for (const param of [other, other, lower.with(11, 1)]) {
    reply(param);
    await advanceTime(1000);
  }
  await advanceTime(5000);
  expect(takeBrokerCalls(mac)).toEqual([formatReadQuery(0), formatReadQuery(0)]);
  reply(lower.with(11, 1));
  await advanceTime(1000);
  expect(takeBrokerCalls(mac)[0]).toBe(`APPWT 1 {"ground": 0,"param":[${lower.join(',')}]}`);
});

test('after an interruption, shows the new values, and keeps what the user has changed', async () => {
  const { form, reply } = openEditor('second');
  reply(stored);
  form.openKeypad('V-SET');
  form.keypad.handleConfirm('5');
  await advanceTime(10_000);
  discardBrokerCalls();
  for (const isOnLine of [false, true]) broker.deliver(`returnisonline${mac}`, JSON.stringify({ isOnLine }));
  expect([takeBrokerCalls(mac), formValues(form)]).toEqual([
    expect.arrayContaining(['APPWT 1 {"ground": 0}']),
    stored.with(0, 500),
  ]);
  reply(stored.with(1, 900));
  expect(formValues(form)).toEqual(stored.with(0, 500).with(1, 900));
});

test('asks before it discards a change, but not if the group would stay the same', () => {
  const { form, navigation, reply } = openEditor('second');
  reply(stored);
  const enterVoltage = (volts: string) => {
    form.openKeypad('V-SET');
    form.keypad.handleConfirm(volts);
  };
  enterVoltage('12');
  form.selectGroup(1);
  expect([form.state.dangQianShuJuZu, alerts.length]).toEqual([1, 0]);

  reply(stored);
  enterVoltage('5');
  for (const leave of [() => form.selectGroup(2), () => form.selectGroup(1), () => navigation.goBack()]) {
    leave();
    answerAlert(alerts[0]!.buttons[0]);
    expect([form.state.dangQianShuJuZu, formValues(form)[0], navigation.closeCount, alerts.length]).toEqual([
      1, 500, 0, 0,
    ]);
  }
  navigation.goBack();
  answerAlert(alerts[0]!.buttons.at(-1));
  expect(navigation.closeCount).toBe(1);
  form.selectGroup(2);
  answerAlert(alerts[0]!.buttons.at(-1));
  expect([form.state.dangQianShuJuZu, formValues(form)[0]]).toEqual([2, 1200]);
  navigation.goBack();
  expect([navigation.closeCount, alerts.length]).toEqual([2, 0]);
});

test('converts a typed limit if somebody else changes the temperature unit, and reads the group again', async () => {
  mockBluetooth();
  mockLan();
  const supply = openSupplyScreen();
  const reportUnit = (fahrenheit: number) => {
    const param = Object.assign(createSupplyStatus(smallModel), { 17: fahrenheit });
    broker.deliver(`PROWT${mac}`, JSON.stringify({ method: 'pw_return', ERR: 0, param }));
  };
  reportUnit(0);
  supply.openDataGroups();
  const { form, reply, formatField, submit } = openEditor('second', supply.navigation.openedRoutes[0]![1]);
  reply(stored);
  form.openKeypad('S-OTP');
  form.keypad.handleConfirm('85');
  form.openKeypad('S-ETP');
  discardBrokerCalls();
  reportUnit(1);
  expect([formatField('S-OTP'), form.isLoaded, ...takeBrokerCalls(mac)]).toEqual(['185ºF', false, formatReadQuery(0)]);
  const converted = stored.with(10, 176).with(12, 45);
  reply(converted);

  form.keypad.handleConfirm('60');
  expect([formatField('S-ETP'), takeToast()]).toEqual(['45ºF', 'Not sent. The unit is now ºF']);
  form.keypad.handleConfirm('140');
  expect((await submit())[0]).toBe(
    `APPWT 1 {"ground": 0,"param":[${converted.with(10, 185).with(12, 140).join(',')}]}`,
  );
});

test("doesn't write a group later if the supply didn't reply in time", async () => {
  const { form, reply } = openEditor('second');
  reply(stored);
  form.togglePowerOnState();
  form.xiuGaiShuJuZu();
  await advanceTime(10_000);
  const toast = takeToast();
  reply(stored);
  await advanceTime(5000);
  expect([toast, takeBrokerCalls(mac).filter(step => step.includes('param')), formValues(form)[11]]).toEqual([
    'Operation timeout',
    [],
    1,
  ]);
});

const formatReadQuery = (group: number) => `APPWT 1 {"ground": ${group}}`;

test('shows the group that was selected last after quick taps, and repeats the query until the supply replies', async () => {
  const { form, reply, submit } = openEditor('second');
  reply(stored);
  for (const group of [2, 3, 4]) form.selectGroup(group);
  for (const volts of [200, 300]) reply(stored.with(0, volts));
  expect([formValues(form), await submit(), takeToast()]).toEqual([stored, [], failure]);
  reply(stored.with(0, 400));
  await advanceTime(60_000);
  expect([formValues(form)[0], takeBrokerCalls(mac)]).toEqual([400, []]);

  form.selectGroup(5);
  form.selectGroup(6);
  reply(stored.with(0, 600));
  await advanceTime(6000);
  expect([formValues(form)[0], takeBrokerCalls(mac)]).toEqual([
    400,
    [formatReadQuery(5), formatReadQuery(6), formatReadQuery(6)],
  ]);
  await advanceTime(10_000);
  reply(stored.with(0, 600));
  expect([formValues(form)[0], takeBrokerCalls(mac)]).toEqual([600, [formatReadQuery(6), formatReadQuery(6)]]);
});

test('two phones each show and write their own group, even if they use the supply at the same time', async () => {
  let last = 0;
  vi.spyOn(Math, 'random').mockImplementation(() => (last = (last + 0.37) % 1));
  const phones = [openEditor('second'), openEditor('second')];
  const groups = Array.from({ length: 10 }, (_, group) => stored.with(0, 100 * group));
  /** Simulates the supply for this time. Both phones receive all its replies. Returns the toasts that they show. */
  async function simulate(ms: number) {
    const toasts: unknown[] = [];
    for (let elapsed = 0; elapsed < ms; elapsed += 100) {
      for (const { text } of broker.sentMessages.splice(0)) {
        const { ground, param } = JSON.parse(text) as { ground: number; param?: number[] };
        if (param) groups[ground] = param;
        const answer = JSON.stringify({ method: 'gp_return', param: groups[ground] });
        setTimeout(() => broker.deliver(`PROWT${mac}`, answer), 250);
      }
      await advanceTime(100);
      toasts.push(takeToast());
    }
    return toasts.filter(Boolean);
  }
  const shownGroups = () => phones.map(({ form }) => formValues(form)[0]! / 100);
  const selectGroups = (...groupNumbers: number[]) =>
    groupNumbers.forEach((group, phone) => phones[phone]!.form.selectGroup(group));
  await simulate(10_000);
  selectGroups(1);
  await simulate(5000);
  expect(shownGroups()).toEqual([1, 0]);

  selectGroups(4, 7);
  await simulate(500);
  for (const { form } of phones) {
    form.xiuGaiShuJuZu();
    expect(takeToast()).toBe(failure);
  }
  await simulate(15_000);
  expect(shownGroups()).toEqual([4, 7]);

  for (const { form } of phones) {
    form.togglePowerOnState();
    form.xiuGaiShuJuZu();
    await advanceTime(100);
  }
  expect(new Set(await simulate(15_000))).toEqual(new Set([success]));
  expect([shownGroups(), groups[4]![11], groups[7]![11]]).toEqual([[4, 7], 1, 1]);
  discardBrokerCalls();
  await simulate(60_000);
  expect(takeBrokerCalls(mac)).toEqual([]);

  // The second phone selects all groups one after the other, again and again.
  const seconds: string[] = [];
  for (let second = 0; second < 40; second++) {
    phones[1]!.form.selectGroup(second % 10);
    if (second === 3) phones[0]!.form.selectGroup(5);
    await simulate(1000);
    seconds.push(phones[0]!.form.isLoaded ? `M${shownGroups()[0]}` : '--');
  }
  expect(seconds.slice(11)).toEqual(Array(29).fill('M5'));
});

test('writes a short record with its original length, but refuses one that contains a text or a fraction', async () => {
  const { form, reply, formatField, submit } = openEditor('classic');
  reply([1200, 1500]);
  form.openKeypad('S-OAH');
  form.togglePowerOnState();
  expect([formatField('S-OAH'), form.keypad.state.request, (await submit())[0]]).toEqual([
    '--Ah',
    undefined,
    'PowerGDWrite 1 {"ground": 0,"param":[1200,1500]}',
  ]);
  reply([1200, 1500]);
  clearToasts();
  for (const odd of ['--', 1.5, null]) {
    reply([1200, odd]);
    expect([await submit([1200, odd]), takeToast()]).toEqual([[], 'Operation failed']);
  }
});

test('shows no currents and units before the first status report', async () => {
  mockBluetooth();
  mockLan();
  const supply = openSupplyScreen();
  supply.openDataGroups();
  const { form, reply, formatField, submit } = openEditor('second', supply.navigation.openedRoutes[0]![1]);
  reply(stored);
  form.openKeypad('S-OCP');
  const fields = ['V-SET', 'I-SET', 'S-OCP', 'S-OPP', 'S-OAH', 'S-OWH', 'S-OTP'] as const;
  expect(fields.map(formatField).join(' ')).toBe('12.00V --A --A --W --Ah --Wh 80--');
  expect([form.keypad.state.request, (await submit())[0]]).toEqual([
    undefined,
    expect.stringContaining(stored.join(',')),
  ]);

  // The second status contains no model, so the known one still decides the scale.
  for (const model of [bigModel, 0]) {
    broker.deliver(`PROWT${mac}`, JSON.stringify({ method: 'pw_return', ERR: 0, param: createSupplyStatus(model) }));
    await flushPromises();
    expect(fields.map(formatField).join(' ')).toBe('12.00V 15.00A 16.00A 1500.0W 0.00Ah 0.0Wh 80ºC');
  }
});

test('while disconnected, the first query waits, and a write is sent once or never, but the changes are kept', async () => {
  Object.assign(broker, { isConnected: false, isReachable: false });
  const { form, reply } = openEditor('classic');
  await flushPromises();
  broker.isReachable = true;
  mqttInit();
  await flushPromises();
  expect(takeBrokerCalls(mac)).toEqual(['+PowerGDReturn 1', 'PowerGDRead 1 {"ground": 0}']);
  reply(stored);

  form.togglePowerOnState();
  const sent = formValues(form);
  for (const reachable of [false, true]) {
    Object.assign(broker, { isConnected: false, isReachable: reachable });
    form.xiuGaiShuJuZu();
    await flushPromises();
    broker.isReachable = true;
    mqttInit();
    await flushPromises();
    if (reachable) reply(stored);
    await advanceTime(1000);
    if (reachable) reply(sent);
    const writes = takeBrokerCalls(mac).filter(step => step.startsWith('PowerGDWrite'));
    expect([writes.length, takeToast(), formValues(form)]).toEqual([
      Number(reachable),
      reachable ? success : undefined,
      sent,
    ]);
  }
});

test('also receives replies over Bluetooth if that was in use, but sends only over the broker', async () => {
  const radio = mockConnectedRadio();
  const { form, reply, formatField } = openEditor('second', { connType: transports.bluetooth });
  await flushPromises();
  const replyOverBluetooth = (param: number[]) =>
    radio.sendNotification('id', JSON.stringify({ method: 'gp_return', param }));
  replyOverBluetooth(stored);
  expect([takeBrokerCalls(mac), radio.writes, formatField('V-SET')]).toEqual([
    [formatReadQuery(0), '+PROWT 1', formatReadQuery(0)],
    [],
    '12.00V',
  ]);
  replyOverBluetooth(stored);
  for (const group of [1, 2]) form.selectGroup(group);
  for (const volts of [100, 200]) for (const deliver of [reply, replyOverBluetooth]) deliver(stored.with(0, volts));
  expect(formatField('V-SET')).toBe('02.00V');
});

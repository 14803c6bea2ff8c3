import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import { setLanguage } from '../../../shell/i18n';
import { BleModuleDianYuan } from '../../../shell/links/BleModule';
import { transports } from '../../../shell/links/LanLink';
import { mqttClient, mqttInit } from '../../../shell/links/mqtt';
import {
  takeBrokerCalls,
  mockBroker,
  mockNavigation,
  takeToast,
  clearToasts,
  discardBrokerCalls,
} from '../../../testing/mocks';
import { mockConnectedRadio, mac, createSupplyStatus, replaceTime } from '../../../testing/supply';
import { advanceTime, flushPromises } from '../../../testing/time';
import type { SupplySubpageParams } from '../params';
import { ChargingScreen, chargingModes, type Setting } from './ChargingScreen';

const [smallModel, bigModel] = [24_576, 24_577];
const takeCalls = () => takeBrokerCalls(mac).map(replaceTime);
let broker: ReturnType<typeof mockBroker>;

beforeEach(() => {
  vi.useFakeTimers();
  setLanguage('en');
  clearToasts();
  broker = mockBroker();
});

function openScreen(name: keyof typeof chargingModes, params: Partial<SupplySubpageParams> = {}) {
  const navigation = mockNavigation<SupplySubpageParams>({
    macAddress: mac,
    powerReadParam: createSupplyStatus(smallModel),
    connType: transports.lan,
    ...params,
  });
  const page = new ChargingScreen(navigation, chargingModes[name]);
  page.mount();
  onTestFinished(() => page.unmount());
  const { settings, methods } = page.mode;
  return {
    page,
    navigation,
    settings,
    reply: (param: unknown) => broker.deliver(`PROWT${mac}`, JSON.stringify({ method: methods.reply, param })),
    getShownValues: () =>
      settings.map(setting => `${page.formatValue(setting) ?? '--'} ${page.isOn(setting) ?? '--'}`).join(' '),
    isOverlayShown: () => page.busy.state.kaiGuanZheZhao,
    /** Taps Save and returns what is sent. */
    save() {
      discardBrokerCalls();
      page.handleSave();
      return takeCalls();
    },
  };
}

// prettier-ignore
test.each<[keyof typeof chargingModes, number, unknown[], string, string[], string, string]>([
  // page, model, reply, shown, typed into each field, shown then, saved
  ['battery', bigModel, [80, 1, 1100, 1], '0.80 true 11.00 true', [], '0.80 true 11.00 true', '[80,1,1100,1]'],
  ['battery', smallModel, [800, 0, 1250, 2, 9], '0.800 false 12.50 false', ['12.3456', 'x1..1.3y'], '12.345 false 1.10 false', '[12345,0,110,2,9]'],
  ['battery', smallModel, [800, 1, 1250, 0], '0.800 true 12.50 false', ['.5678', '11.2'], '0.568 true 11.20 false', '[568,1,1120,0]'],
  ['battery', bigModel, ['80', '1', 1100, 1], '0.80 true 11.00 true', ['', '.'], '0.80 true 11.00 true', '[80,1,1100,1]'],
  ['battery', smallModel, [800, 1, 1250, 0], '0.800 true 12.50 false', ['0', '0.0'], '0.000 true 0.00 false', '[0,1,0,0]'],
  ['mppt', bigModel, [57, 1, 9], '0.57 true', [], '0.57 true', '[57,1]'],
  ['mppt', smallModel, [95, 2], '0.95 false', ['0.7'], '0.70 false', '[70,0]'],
  ['mppt', smallModel, [95, 0], '0.95 false', ['1'], '1.00 false', '[100,0]'],
  ['mppt', smallModel, [95, 1], '0.95 true', [''], '0.95 true', '[95,1]'],
])('%s, model %i: shows the record %j, and saves it with the typed values', async (name, model, param, before, typed, after, saved) => {
  const { page, navigation, settings, reply, getShownValues, save } = openScreen(name, { powerReadParam: createSupplyStatus(model) });
  const { read, write } = chargingModes[name].methods;
  const query = `APPWT 1 {"method":"${read}","param":0,"time":T}`;
  expect(takeCalls()).toEqual(['+PROWT 0', query]);
  reply(param);
  expect(getShownValues()).toBe(before);
  typed.forEach((text, n) => page.changeText(settings[n]!, text));
  expect(save()).toEqual([`APPWT 1 {"method":"${write}","param":${saved},"time":T}`, query]);
  expect([getShownValues(), navigation.closeCount]).toEqual([after, 0]);
  reply([...(JSON.parse(saved) as number[]), ...(name === 'mppt' ? param.slice(2) : [])]);
  reply(JSON.parse(saved));
  await advanceTime(10_000);
  expect([navigation.closeCount, takeToast()]).toEqual([1, undefined]);
});

test.each(['battery', 'mppt'] as const)(
  '%s: stays open after Save until the supply reports the new values, and keeps them if it misses the command',
  async name => {
    const { page, settings, navigation, reply, getShownValues, save, isOverlayShown } = openScreen(name);
    const [oldRecord, newRecord] =
      name === 'battery'
        ? [
            [800, 0, 1100, 1],
            [800, 1, 1100, 1],
          ]
        : [
            [80, 0],
            [80, 1],
          ];
    reply(oldRecord);
    page.toggleSwitch(settings[0]!);
    const changedForm = getShownValues();
    save();
    reply(oldRecord);
    broker.deliver(`PROWT${mac}`, '{"method":"pw_return","param":[]}');
    await advanceTime(9999);
    expect([isOverlayShown(), takeToast()]).toEqual([true, undefined]);
    await advanceTime(1);
    expect([isOverlayShown(), takeToast()]).toEqual([false, 'Operation timeout']);
    reply(oldRecord);
    expect([getShownValues(), navigation.closeCount]).toEqual([changedForm, 0]);
    save();
    reply(newRecord);
    expect([isOverlayShown(), navigation.closeCount]).toEqual([false, 1]);
  },
);

test('queries the record once more after Save, because the first reply may still have the old values', async () => {
  const { page, settings, navigation, reply, save } = openScreen('battery');
  reply([800, 0, 1100, 1]);
  page.toggleSwitch(settings[0]!);
  save();
  reply([800, 0, 1100, 1]);
  await advanceTime(2999);
  expect(takeCalls()).toEqual([]);
  await advanceTime(1);
  expect(takeCalls()).toEqual(['APPWT 1 {"method":"Rbat","param":0,"time":T}']);
  reply([800, 1, 1100, 1]);
  expect(navigation.closeCount).toBe(1);
});

test('closes after Save even if the supply has rounded the new value differently, but not with the old value', () => {
  const { page, settings, navigation, reply, save } = openScreen('battery');
  reply([800, 0, 1100, 1]);
  page.changeText(settings[1]!, '11.01');
  save();
  reply([800, 0, 1100, 1]);
  expect(navigation.closeCount).toBe(0);
  page.changeText(settings[1]!, '12.3');
  save();
  reply([800, 0, 1229, 1]);
  expect(navigation.closeCount).toBe(1);
});

test.each(['0.69', '1.01'])(
  'refuses a ratio of %s, even if the field loses the focus before the tap on Save',
  async typed => {
    const { page, navigation, settings, reply, getShownValues, save } = openScreen('mppt');
    reply([95, 1]);
    for (const leavesFieldFirst of [false, true]) {
      page.changeText(settings[0]!, typed);
      if (leavesFieldFirst) page.finishEditing(settings[0]!);
      expect([save(), takeToast(), getShownValues(), navigation.closeCount]).toEqual([
        [],
        'between 0.7~1.0',
        '0.80 true',
        0,
      ]);
      await advanceTime(1000);
    }
    page.toggleSwitch(settings[0]!);
    expect(save()[0]).toContain('[80,0]');
  },
);

test('an emptied field returns to what the user entered before, or else to the latest report', () => {
  const { page, settings, reply, getShownValues, save } = openScreen('battery');
  const [cutOff, threshold] = settings as [Setting, Setting];
  reply([800, 1, 1100, 1]);
  page.changeText(cutOff, '1.2');
  page.finishEditing(cutOff);
  for (const setting of [cutOff, threshold]) page.changeText(setting, '');
  expect(getShownValues()).toBe(' true  true');
  for (const setting of [cutOff, threshold]) page.finishEditing(setting);
  reply([900, 1, 1200, 1]);
  expect([getShownValues(), save()[0]]).toEqual(['1.200 true 12.00 true', expect.stringContaining('[1200,1,1200,1]')]);
});

test.each([
  ['battery', false, '-- -- -- --'],
  ['mppt', true, '-- --'],
] as const)(
  "%s: can't be edited without a valid record, and Save queries the record again",
  (name, isOverlayExpected, unknown) => {
    const { page, navigation, settings, reply, getShownValues, save, isOverlayShown } = openScreen(name);
    broker.deliver(`PROWT${mac}`, '{"method":"pw_return","param":[1,1,1,1]}');
    expect(isOverlayShown()).toBe(isOverlayExpected);
    for (const param of [undefined, [], ['a', 'b', 'c', 'd']]) {
      reply(param);
      page.changeText(settings[0]!, '0.9');
      page.toggleSwitch(settings[0]!);
      expect([getShownValues(), isOverlayShown()]).toEqual([unknown, false]);
      expect([save(), isOverlayShown(), navigation.closeCount]).toEqual([
        [expect.stringContaining('"method":"R')],
        true,
        0,
      ]);
    }
  },
);

test("the cut-off current can't be edited until the model is known, and is saved unchanged until then", async () => {
  const firstStatus = new Promise<number[]>(resolve => setTimeout(resolve, 100, createSupplyStatus(bigModel)));
  const [first, second] = [openScreen('battery', { firstStatus }), openScreen('battery', { firstStatus })];
  first.reply([80, 1, 1100, 1]);
  first.page.changeText(first.settings[0]!, '5');
  expect([first.getShownValues(), first.save()[0]]).toEqual([
    '-- true 11.00 true',
    expect.stringContaining('[80,1,1100,1]'),
  ]);
  await advanceTime(100);
  second.page.changeText(second.settings[0]!, '5');
  expect(second.save()[0]).toContain('[500,1,1100,1]');
});

test('shows what another phone saves, except where the user has changed something here', () => {
  const { page, settings, reply, getShownValues, save } = openScreen('battery');
  reply([800, 1, 1100, 1, 5]);
  page.changeText(settings[0]!, '1.2');
  page.toggleSwitch(settings[1]!);
  reply([900, 0, 1200, 1, 6]);
  expect([getShownValues(), save()[0]]).toEqual([
    '1.2 false 12.00 false',
    expect.stringContaining('[1200,0,1200,0,6]'),
  ]);
});

test("two phones that edit two slaves of a master each show their own slave's record, and save it only there", async () => {
  // With real random numbers, one pair of phones in thirty would need longer than the test waits.
  let randomValue = 0;
  vi.spyOn(Math, 'random').mockImplementation(() => (randomValue = (randomValue + 0.37) % 1));
  const stored: Record<number, number[]> = { 2: [10, 0, 1100, 0], 7: [3300, 0, 1200, 0] };
  const phones = [2, 7].map(addr => openScreen('battery', { addr, powerReadParam: createSupplyStatus(bigModel) }));
  let addressedSlave = 0;
  /**
   * Simulates the master for this time. Both phones receive all its replies. It passes a message without an address to
   * the slave that was addressed last.
   */
  async function simulate(ms: number) {
    for (let elapsed = 0; elapsed < ms; elapsed += 100) {
      for (const { text } of broker.sentMessages.splice(0)) {
        const { method, add, param } = JSON.parse(text) as { method: string; add?: number; param: number[] };
        addressedSlave = add ?? addressedSlave;
        if (method === 'Wbat') stored[addressedSlave] = param;
        const answer = JSON.stringify({ method: 'bat', param: stored[addressedSlave] });
        if (method !== 'find') setTimeout(() => broker.deliver(`PROWT${mac}`, answer), 250);
      }
      await advanceTime(100);
    }
  }
  const shownRecords = () => phones.map(({ getShownValues }) => getShownValues());
  const ownRecords = ['0.10 false 11.00 false', '33.00 false 12.00 false'];
  await simulate(500);
  expect(shownRecords()).toEqual(Array(2).fill('-- -- -- --'));
  for (const { page } of phones) page.handleSave();
  expect(phones.map(({ navigation }) => navigation.closeCount)).toEqual([0, 0]);
  await simulate(20_000);
  expect(shownRecords()).toEqual(ownRecords);

  const [firstPhone, secondPhone] = phones;
  secondPhone!.page.handleSave();
  await simulate(5000);
  firstPhone!.page.toggleSwitch(firstPhone!.settings[0]!);
  firstPhone!.page.handleSave();
  await simulate(1000);
  expect(stored).toEqual({ 2: [10, 1, 1100, 0], 7: [3300, 0, 1200, 0] });
});

test('queries the record again if the reply is lost, even if another report has hidden the overlay', async () => {
  const { reply, getShownValues, isOverlayShown } = openScreen('battery');
  broker.deliver(`PROWT${mac}`, '{"method":"pw_return","param":[1]}');
  discardBrokerCalls();
  await advanceTime(10_000);
  expect([isOverlayShown(), takeCalls()]).toEqual([false, Array(2).fill(expect.stringContaining('Rbat'))]);
  reply([800, 1, 1100, 1]);
  await advanceTime(60_000);
  expect([getShownValues(), takeCalls()]).toEqual(['0.800 true 11.00 true', []]);
});

test('after an interruption, shows the new record, and keeps what the user has changed', async () => {
  const { page, settings, reply, getShownValues } = openScreen('battery');
  reply([800, 0, 1100, 1]);
  page.changeText(settings[1]!, '12.3');
  await advanceTime(10_000);
  discardBrokerCalls();
  for (const isOnLine of [false, true]) broker.deliver(`returnisonline${mac}`, JSON.stringify({ isOnLine }));
  expect([takeCalls().join(), getShownValues()]).toEqual([expect.stringContaining('Rbat'), '0.800 false 12.3 true']);
  reply([900, 1, 1200, 1]);
  expect(getShownValues()).toBe('0.900 true 12.3 true');
});

test('queries the record after a reconnect, and sends a save command after a reconnect even if the user has left', async () => {
  Object.assign(broker, { isConnected: false, isReachable: false });
  const { page, reply, isOverlayShown } = openScreen('mppt');
  await flushPromises();
  broker.isReachable = true;
  mqttInit();
  await flushPromises();
  expect([isOverlayShown(), takeCalls()]).toEqual([true, ['+PROWT 0', expect.stringContaining('Rmppt')]]);
  reply([85, 1]);

  broker.isConnected = false;
  vi.spyOn(mqttClient, 'connect').mockImplementationOnce(async () => {
    await Promise.resolve();
    broker.isConnected = true;
  });
  page.handleSave();
  page.unmount();
  expect(takeCalls()).toEqual([]);
  await flushPromises();
  expect(takeCalls()[0]).toBe('APPWT 1 {"method":"Wmppt","param":[85,1],"time":T}');
});

test('sends commands over Bluetooth if that was in use, and over the broker while it is disconnected', async () => {
  const radio = mockConnectedRadio();
  const { page, navigation, settings, save, isOverlayShown } = openScreen('battery', {
    connType: transports.bluetooth,
  });
  const notify = (text: string) => radio.sendNotification('id', text);
  const takeWrites = () => radio.writes.splice(0).map(([, text]) => replaceTime(text));
  await flushPromises();
  notify('{"method":"pw_return","param":[]}');
  expect([isOverlayShown(), takeCalls()]).toEqual([true, ['+PROWT 0']]);
  notify('{"method":"bat","param":[800,1,1100,1]}');
  page.toggleSwitch(settings[1]!);
  notify('{"method":"bat","param":[800,1,1100,1]}');
  const read = '{"method":"Rbat","param":0,"time":T}';
  const write = '{"method":"Wbat","param":[800,1,1100,0],"time":T}';
  expect([isOverlayShown(), takeWrites()]).toEqual([false, [read, read]]);

  radio.disconnect('id');
  expect([save(), navigation.params.connType]).toEqual([[`APPWT 1 ${write}`, `APPWT 1 ${read}`], transports.broker]);
  // The screen below reconnects and subscribes.
  radio.links.add('id');
  BleModuleDianYuan.monitorMessages(() => {});
  await flushPromises();
  notify('{"method":"pw_return","param":[]}');
  expect([save(), navigation.params.connType]).toEqual([[], transports.bluetooth]);
  await flushPromises();
  expect(takeWrites()).toEqual([write, read]);
  notify('{"method":"bat","param":[800,1,1100,0]}');
  expect(navigation.closeCount).toBe(1);
  page.unmount();
  expect(radio.links.size).toBe(1);
});

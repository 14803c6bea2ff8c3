import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import { setLanguage } from '../../../shell/i18n';
import { mqttClient, mqttInit } from '../../../shell/links/mqtt';
import { takeBrokerCalls, mockBroker, mockNavigation, takeToast } from '../../../testing/mocks';
import { mockConnectedRadio, mac, createStatus, withoutTime } from '../../../testing/supply';
import type { SupplySubpageParams } from '../params';
import { ChargingScreen, chargingModes } from './ChargingScreen';

const [small, big] = [24_576, 24_577];
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const steps = () => takeBrokerCalls(mac).map(withoutTime);
let broker: ReturnType<typeof mockBroker>;

beforeEach(() => {
  vi.useFakeTimers();
  setLanguage('en');
  takeToast();
  broker = mockBroker();
});

function open(name: keyof typeof chargingModes, params: Partial<SupplySubpageParams> = {}) {
  const navigation = mockNavigation<SupplySubpageParams>({
    macAddress: mac,
    powerReadParam: createStatus(small),
    connType: 3,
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
    shown: () =>
      settings.map(setting => `${page.formatValue(setting) ?? '--'} ${page.isOn(setting) ?? '--'}`).join(' '),
    isOverlayShown: () => page.busy.state.kaiGuanZheZhao,
    save() {
      steps();
      page.handleSave();
      return steps();
    },
  };
}

// prettier-ignore
test.each<[keyof typeof chargingModes, number, unknown[], string, string[], string, string]>([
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
  const { page, navigation, settings, reply, shown, save } = open(name, { powerReadParam: createStatus(model) });
  const { read, write } = chargingModes[name].methods;
  expect(steps()).toEqual(['+PROWT 0', `APPWT 1 {"method":"${read}","param":0,"time":T}`]);
  reply(param);
  expect(shown()).toBe(before);
  typed.forEach((text, n) => page.changeText(settings[n]!, text));
  expect(save()).toEqual([`APPWT 1 {"method":"${write}","param":${saved},"time":T}`]);
  expect([shown(), takeToast(), save(), navigation.closeCount]).toEqual([after, undefined, [], 1]);
});

test.each(['0.69', '1.01'])('a ratio of %s is refused, also where the tap on Save ends its edit first', async typed => {
  const { page, navigation, settings, reply, shown, save } = open('mppt');
  reply([95, 1]);
  for (const leavesFieldFirst of [false, true]) {
    page.changeText(settings[0]!, typed);
    if (leavesFieldFirst) page.finishEditing(settings[0]!);
    expect([save(), takeToast(), shown(), navigation.closeCount]).toEqual([[], 'between 0.7~1.0', '0.80 true', 0]);
    await pass(1000);
  }
  page.toggle(settings[0]!);
  expect(save()[0]).toContain('[80,0]');
});

test.each([
  ['battery', false, '-- -- -- --'],
  ['mppt', true, '-- --'],
] as const)('%s: without its record nothing is entered, and Save asks again', (name, coveredByStatus, unknown) => {
  const { page, navigation, settings, reply, shown, save, isOverlayShown } = open(name);
  broker.deliver(`PROWT${mac}`, '{"method":"pw_return","param":[1,1,1,1]}');
  expect(isOverlayShown()).toBe(coveredByStatus);
  for (const param of [undefined, [], ['a', 'b', 'c', 'd']]) {
    reply(param);
    page.changeText(settings[0]!, '0.9');
    page.toggle(settings[0]!);
    expect([shown(), isOverlayShown()]).toEqual([unknown, false]);
    expect([save(), isOverlayShown(), navigation.closeCount]).toEqual([
      [expect.stringContaining('"method":"R')],
      true,
      0,
    ]);
  }
});

test('the cut-off current waits for the model class, and goes back as it came', async () => {
  const firstStatus = new Promise<number[]>(resolve => setTimeout(resolve, 100, createStatus(big)));
  const [first, second] = [open('battery', { firstStatus }), open('battery', { firstStatus })];
  first.reply([80, 1, 1100, 1]);
  first.page.changeText(first.settings[0]!, '5');
  expect([first.shown(), first.save()[0]]).toEqual(['-- true 11.00 true', expect.stringContaining('[80,1,1100,1]')]);
  await pass(100);
  second.page.changeText(second.settings[0]!, '5');
  expect(second.save()[0]).toContain('[500,1,1100,1]');
});

test('what another phone saves meanwhile changes only what was not changed here', () => {
  const { page, settings, reply, shown, save } = open('battery');
  reply([800, 1, 1100, 1, 5]);
  page.changeText(settings[0]!, '1.2');
  page.toggle(settings[1]!);
  reply([900, 0, 1200, 1, 6]);
  expect([shown(), save()[0]]).toEqual(['1.2 false 12.00 false', expect.stringContaining('[1200,0,1200,0,6]')]);
});

test("two phones at two slaves of a master: each shows its own slave's record, and saves it there or nowhere", async () => {
  // With chance itself one pair in thirty needs longer than the test waits.
  let chance = 0;
  vi.spyOn(Math, 'random').mockImplementation(() => (chance = (chance + 0.37) % 1));
  const stored: Record<number, number[]> = { 2: [10, 0, 1100, 0], 7: [3300, 0, 1200, 0] };
  const phones = [2, 7].map(addr => open('battery', { addr, powerReadParam: createStatus(big) }));
  let addressedSlave = 0;
  /** Both hear all that the master says. It has one voice, and hands on to the slave that was named last. */
  async function simulate(ms: number) {
    for (let elapsed = 0; elapsed < ms; elapsed += 100) {
      for (const { text } of broker.sentMessages.splice(0)) {
        const { method, add, param } = JSON.parse(text) as { method: string; add?: number; param: number[] };
        addressedSlave = add ?? addressedSlave;
        if (method === 'Wbat') stored[addressedSlave] = param;
        const answer = JSON.stringify({ method: 'bat', param: stored[addressedSlave] });
        if (method !== 'find') setTimeout(() => broker.deliver(`PROWT${mac}`, answer), 250);
      }
      await pass(100);
    }
  }
  const shownRecords = () => phones.map(({ shown }) => shown());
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
  firstPhone!.page.toggle(firstPhone!.settings[0]!);
  firstPhone!.page.handleSave();
  await simulate(1000);
  expect(stored).toEqual({ 2: [10, 1, 1100, 0], 7: [3300, 0, 1200, 0] });
});

test('a record that was lost is asked for again, though another report has lowered the cover', async () => {
  const { reply, shown, isOverlayShown } = open('battery');
  broker.deliver(`PROWT${mac}`, '{"method":"pw_return","param":[1]}');
  steps();
  await pass(10_000);
  expect([isOverlayShown(), steps()]).toEqual([false, Array(2).fill(expect.stringContaining('Rbat'))]);
  reply([800, 1, 1100, 1]);
  await pass(60_000);
  expect([shown(), steps()]).toEqual(['0.800 true 11.00 true', []]);
});

test('it reads when an outage is over, and its Save outlives it', async () => {
  Object.assign(broker, { isUp: false, isReachable: false });
  const { page, navigation, reply, isOverlayShown } = open('mppt');
  await pass();
  broker.isReachable = true;
  mqttInit();
  await pass();
  expect([isOverlayShown(), steps()]).toEqual([true, ['+PROWT 0', expect.stringContaining('Rmppt')]]);
  reply([85, 1]);

  broker.isUp = false;
  vi.spyOn(mqttClient, 'connect').mockImplementationOnce(() => Promise.resolve().then(() => void (broker.isUp = true)));
  page.handleSave();
  expect([steps(), navigation.closeCount]).toEqual([[], 1]);
  await pass();
  expect(steps()).toEqual(['APPWT 1 {"method":"Wmppt","param":[85,1],"time":T}']);
});

test.each([true, false])('over Bluetooth it stays there, whether the link holds (%s) or not', async staysConnected => {
  const radio = mockConnectedRadio();
  const { page, settings, save, isOverlayShown } = open('battery', { connType: 2 });
  await pass();
  radio.sendNotification('id', '{"method":"pw_return","param":[]}');
  expect([isOverlayShown(), steps()]).toEqual([true, ['+PROWT 0']]);
  radio.sendNotification('id', '{"method":"bat","param":[800,1,1100,1]}');
  page.toggle(settings[1]!);
  radio.sendNotification('id', '{"method":"bat","param":[800,1,1100,1]}');
  if (!staysConnected) radio.disconnect('id');
  expect([isOverlayShown(), save()]).toEqual([false, []]);
  await pass();
  const read = '{"method":"Rbat","param":0,"time":T}';
  const written = staysConnected ? ['{"method":"Wbat","param":[800,1,1100,0],"time":T}'] : [];
  expect([radio.writes.map(([, text]) => withoutTime(text)), radio.links.size]).toEqual([
    [read, read, ...written],
    Number(staysConnected),
  ]);
});

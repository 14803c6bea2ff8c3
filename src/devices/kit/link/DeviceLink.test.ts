import { expect, onTestFinished, test, vi } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { userInput } from '../../../platform/input/userInput';
import { alerts } from '../../../shell/alerts';
import { setLanguage } from '../../../shell/i18n';
import { showOptimistically } from '../../../shell/links/optimistic';
import { mqttInit } from '../../../shell/links/mqtt';
import { mockBackEnd, mockBroker, mockNavigation } from '../../../testing/mocks';
import { BusyOverlay } from './BusyOverlay';
import { DeviceLink, type DeviceLinkOptions, presenceHandler } from './DeviceLink';

class Page extends Screen {}
let opened = 0;
function open(plan: Partial<DeviceLinkOptions> = {}) {
  const broker = mockBroker();
  const page = new Page({ ...mockNavigation(), key: `page ${++opened}` });
  const link = new DeviceLink(page, { connectQjMqtt() {}, reportHandlers: {}, ...plan });
  page.mount();
  link.open();
  onTestFinished(() => page.unmount());
  return { broker, page, link };
}

test.each<[topic: string, text: string, taken: string[]]>([
  ['plain', '{method:"front"}', ['readable', 'plain']],
  ['methods', '{method:"front",param:[1]}', ['readable', 'front 1 retained']],
  ['methods', '{method:"constructor"}', ['readable']],
  ['methods', '[1,2]', ['readable', 'list 1,2']],
  ['plain', '[1,2]', ['readable']],
  ['plain', 'null', ['readable']],
  ['plain', '{param:[1,', ['unreadable']],
  ['toString', '{}', ['readable']],
])('on %s, %s finds its way', (topic, text, expected) => {
  const taken: string[] = [];
  const failed = vi.spyOn(console, 'error');
  const { broker } = open({
    onMessage: (_, said) => taken.push(said === undefined ? 'unreadable' : 'readable'),
    reportHandlers: {
      plain: () => taken.push('plain'),
      methods: {
        front: ({ param }, { retained }) => taken.push(`front ${String(param)} ${retained ? 'retained' : ''}`),
      },
    },
    listHandlers: { methods: list => taken.push(`list ${list.join()}`) },
  });
  broker.deliver(topic, text, true);
  expect(taken).toEqual(expected);
  expect(failed).not.toHaveBeenCalled();
});

test('what a screen started ends with it, but for the steps that are meant to outlive it', async () => {
  vi.useFakeTimers();
  const { broker, page, link } = open();
  mockBackEnd({ '/api/saved': {}, '/api/refused': { success: false } });
  const done: string[] = [];
  broker.isUp = false;
  link.command(() => link.publish('ordered', ''));
  page.runAfter(1500, () => done.push('dropped'));
  page.delayCommandEvenIfClosed(1500, () => done.push('delayed write'));
  for (const path of ['/api/saved', '/api/refused'])
    void page.requestOrShowRefusal({ path }, {}, () => done.push(path)).then(() => done.push('went on'));
  page.unmount();
  await vi.advanceTimersByTimeAsync(5000);
  expect(broker.sentMessages.map(({ topic }) => topic)).toEqual(['ordered']);
  await vi.waitFor(() => expect(done.sort()).toEqual(['/api/saved', 'delayed write']));
});

test.each([
  ['waits in vain for the broker', false, 'off'],
  ['waits for the broker', true, 'out'],
])('what shows before a report goes back when its command is lost: it %s', async (_, reachable, expected) => {
  vi.useFakeTimers();
  const { broker, link } = open();
  Object.assign(broker, { isUp: false, isReachable: reachable });
  const state = { output: 'off', lamp: 'off' };
  const set = (output: string) =>
    showOptimistically(state, { output }, () => link.command(() => link.publish('set', output)));
  showOptimistically(state, { lamp: 'on' }, () => link.publish('now or never', ''));
  // Each shows over the one before it.
  set('on');
  set('out');
  expect(state).toEqual({ output: 'out', lamp: 'off' });
  await vi.advanceTimersByTimeAsync(0);
  expect(state.output).toBe(expected);
});

test('whoever has tapped without a connection hears of it once, and no cover waits for the answer', async () => {
  vi.useFakeTimers();
  setLanguage('en');
  const { broker, page, link } = open();
  const busy = new BusyOverlay(page);
  Object.assign(broker, { isUp: false, isReachable: false });
  const order = async () => {
    busy.caoZuoZhongEnable();
    for (let taps = 0; taps < 2; taps++) link.command(() => link.publish('lost', ''));
    await vi.advanceTimersByTimeAsync(0);
    return [busy.state.kaiGuanZheZhao, ...alerts.splice(0).map(({ message }) => message)];
  };
  expect(await order()).toEqual([false]);
  userInput.onInput();
  expect(await order()).toEqual([false, 'Failed to send command, please check network connection']);
});

test.each([
  ['nobody has tapped', () => undefined],
  ['a tap has waited in vain', (link: DeviceLink) => link.command(() => link.publish('lost', ''))],
])('after an outage in which %s the page asks how things stand, once', async (_, during) => {
  vi.useFakeTimers();
  const asked: string[] = [];
  const { broker, link } = open({ connectQjMqtt: () => asked.push('set-up') });
  asked.length = 0;
  Object.assign(broker, { isUp: false, isReachable: false });
  during(link);
  await vi.advanceTimersByTimeAsync(100);
  broker.isReachable = true;
  mqttInit();
  await vi.advanceTimersByTimeAsync(100);
  expect(asked).toEqual(['set-up']);
});

test.each([
  ['runs out', () => vi.advanceTimersByTime(10_000)],
  ['is taken away', (busy: BusyOverlay) => busy.giveUp()],
])('a cover that %s without an answer has the page ask once more what it asked first, and covers nothing', (_, end) => {
  vi.useFakeTimers();
  const asked: string[] = [];
  const ask = (what: string) => {
    busy.caoZuoZhongEnable();
    asked.push(what);
  };
  const { page, link } = open({ connectQjMqtt: () => asked.push('set-up') });
  const other = open({ connectQjMqtt: () => asked.push('another page') });
  const busy = new BusyOverlay(page);
  link.onConnected(() => ask('first read'));
  busy.hide();
  asked.length = 0;
  busy.caoZuoZhongEnable();
  end(busy);
  expect([asked, busy.state.kaiGuanZheZhao]).toEqual([['set-up', 'first read'], false]);
  vi.advanceTimersByTime(60_000);
  expect(asked).toHaveLength(2);
  other.page.unmount();
});

test('a device that was away when it was asked is asked again when it comes online, until it has answered', () => {
  vi.useFakeTimers();
  const asked: string[] = [];
  const page = { isTold: false, isFilled: false };
  const { broker, link } = open({
    connectQjMqtt: () => asked.push('set-up'),
    needsData: () => !page.isTold,
    reportHandlers: presenceHandler('relay'),
  });
  link.onConnected(() => asked.push('form'), { needsData: () => !page.isFilled });
  const online = (after: number) => {
    vi.advanceTimersByTime(after);
    broker.deliver('returnisonlinerelay', '{"isOnLine":true}');
    return asked.splice(0);
  };
  // What the broker keeps comes with each subscription.
  expect(online(500)).toEqual(['set-up', 'form']);
  // But it may have come just now, and have missed the question.
  vi.advanceTimersByTime(500);
  expect(asked.splice(0)).toEqual(['set-up', 'form']);
  page.isFilled = true;
  // On a line that is slower than that the page does not ask in a circle.
  expect([online(1100), online(1100)]).toEqual([[], ['set-up']]);
  page.isTold = true;
  expect(online(60_000)).toEqual([]);
});

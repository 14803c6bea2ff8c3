/*
 * Drives `DeviceLink` against a test broker whose connection can be cut and restored, mostly on a
 * fake clock. `open` starts a page with its link, and the tests then feed in messages or send
 * commands, and compare what was called, sent or shown. They cover how messages are routed, what
 * becomes of commands during an outage, and when a page repeats its first questions. Since opening
 * already runs the set-up, several tests empty their record before the part that they check.
 */
import { expect, onTestFinished, test, vi } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { hand } from '../../../platform/input/hand';
import { alerts } from '../../../shell/alerts';
import { speak } from '../../../shell/i18n';
import { showEarly } from '../../../shell/links/early';
import { mqttInit } from '../../../shell/links/mqtt';
import { testBackEnd, testBroker, testPlace } from '../../../testing/desk';
import { Busy } from './Busy';
import { DeviceLink, type LinkPlan, presenceOf } from './DeviceLink';

class Page extends Screen {}
/**
 * Gives each page its own key. `unanswered` and `orderLost` carry that key, so with a shared one a
 * page would react to another's events.
 */
let opened = 0;
function open(plan: Partial<LinkPlan> = {}) {
  const broker = testBroker();
  const page = new Page({ ...testPlace(), key: `page ${++opened}` });
  const link = new DeviceLink(page, { connectQjMqtt() {}, reports: {}, ...plan });
  page.begin();
  link.open();
  onTestFinished(() => page.end());
  return { broker, page, link };
}

// `constructor` and `toString` are names that every object inherits: a plain lookup would find a
// function there, whereas only own rows may match. `null` is readable JSON but no report, so it
// reaches `heard` and goes no further.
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
  // Text that can't be read is reported with `console.log`, so even that row must leave
  // `console.error` untouched.
  const failed = vi.spyOn(console, 'error');
  const { broker } = open({
    heard: (_, said) => taken.push(said === undefined ? 'unreadable' : 'readable'),
    reports: {
      plain: () => taken.push('plain'),
      methods: {
        front: ({ param }, { retained }) => taken.push(`front ${String(param)} ${retained ? 'retained' : ''}`),
      },
    },
    lists: { methods: list => taken.push(`list ${list.join()}`) },
  });
  broker.say(topic, text, true);
  expect(taken).toEqual(expected);
  expect(failed).not.toHaveBeenCalled();
});

test('what a screen started ends with it, but for the steps that are meant to outlive it', async () => {
  vi.useFakeTimers();
  const { broker, page, link } = open();
  testBackEnd({ '/api/saved': {}, '/api/refused': { success: false } });
  const done: string[] = [];
  broker.up = false;
  // Waits for the connection, and goes out although the page has ended by then.
  link.command(() => link.publish('ordered', ''));
  page.later(1500, () => done.push('dropped'));
  page.orderPauseAnyway(1500, () => done.push('delayed write'));
  // Of the two answers only the accepted one reaches its callback, and with the page gone the code
  // behind either call does not go on.
  for (const path of ['/api/saved', '/api/refused'])
    void page.call({ path }, {}, () => done.push(path)).then(() => done.push('went on'));
  page.end();
  await vi.advanceTimersByTimeAsync(5000);
  expect(broker.sent.map(({ topic }) => topic)).toEqual(['ordered']);
  // Sorted, because the order in which the answer and the delayed write arrive does not matter
  // here.
  await vi.waitFor(() => expect(done.sort()).toEqual(['/api/saved', 'delayed write']));
});

test.each([
  ['waits in vain for the broker', false, 'off'],
  ['waits for the broker', true, 'out'],
])('what shows before a report goes back when its command is lost: it %s', async (_, reachable, expected) => {
  vi.useFakeTimers();
  const { broker, link } = open();
  // `up` is the connection as it stands, `reachable` whether a new attempt will succeed.
  Object.assign(broker, { up: false, reachable });
  const state = { output: 'off', lamp: 'off' };
  const set = (output: string) => showEarly(state, { output }, () => link.command(() => link.publish('set', output)));
  // Sent without `command`, this does not wait for a connection: it is lost at once, and the lamp
  // is back at "off" before any time passes.
  showEarly(state, { lamp: 'on' }, () => link.publish('now or never', ''));
  // Each shows over the one before it.
  set('on');
  set('out');
  expect(state).toEqual({ output: 'out', lamp: 'off' });
  await vi.advanceTimersByTimeAsync(0);
  // When both waiting commands are lost, the output must return to "off", the state before the
  // first, and not to the "on" that the second one covered.
  expect(state.output).toBe(expected);
});

test('whoever has tapped without a connection hears of it once, and no cover waits for the answer', async () => {
  vi.useFakeTimers();
  speak('en');
  const { broker, page, link } = open();
  const busy = new Busy(page);
  Object.assign(broker, { up: false, reachable: false });
  const order = async () => {
    busy.caoZuoZhongEnable();
    // Two lost commands in one go, to show that a single message comes of them.
    for (let taps = 0; taps < 2; taps++) link.command(() => link.publish('lost', ''));
    await vi.advanceTimersByTimeAsync(0);
    return [busy.state.kaiGuanZheZhao, ...alerts.splice(0).map(({ message }) => message)];
  };
  // No tap has been noted yet, so the loss stays silent, but the cover goes all the same.
  expect(await order()).toEqual([false]);
  hand.acts();
  expect(await order()).toEqual([false, 'Failed to send command, please check network connection']);
});

test.each([
  ['nobody has tapped', () => undefined],
  ['a tap has waited in vain', (link: DeviceLink) => link.command(() => link.publish('lost', ''))],
])('after an outage in which %s the page asks how things stand, once', async (_, during) => {
  vi.useFakeTimers();
  const asked: string[] = [];
  const { broker, link } = open({ connectQjMqtt: () => asked.push('set-up') });
  // Drops the set-up that ran at opening; only what follows the outage counts.
  asked.length = 0;
  Object.assign(broker, { up: false, reachable: false });
  during(link);
  await vi.advanceTimersByTimeAsync(100);
  broker.reachable = true;
  // Passes no callback, so the set-up that follows can only come from the link's own listener for
  // the reconnection.
  mqttInit();
  await vi.advanceTimersByTimeAsync(100);
  expect(asked).toEqual(['set-up']);
});

test.each([
  ['runs out', () => vi.advanceTimersByTime(10_000)],
  ['is taken away', (busy: Busy) => busy.giveUp()],
])('a cover that %s without an answer has the page ask once more what it asked first, and covers nothing', (_, end) => {
  vi.useFakeTimers();
  const asked: string[] = [];
  // Raises the cover with each question, as a page does. When the link repeats the question after
  // a cover has ended, this must not cover the page again.
  const ask = (what: string) => {
    busy.caoZuoZhongEnable();
    asked.push(what);
  };
  const { page, link } = open({ connectQjMqtt: () => asked.push('set-up') });
  // A second page with a key of its own, which must not ask when the first one's cover ends.
  const other = open({ connectQjMqtt: () => asked.push('another page') });
  const busy = new Busy(page);
  // The link is set up already, so this asks at once. The answer that follows does not spare it
  // the repeat, for `unanswered` also repeats reads that were answered.
  link.whenLinked(() => ask('first read'));
  busy.answered();
  asked.length = 0;
  busy.caoZuoZhongEnable();
  end(busy);
  expect([asked, busy.state.kaiGuanZheZhao]).toEqual([['set-up', 'first read'], false]);
  // The repeated questions get no answer either, and must not set off another round.
  vi.advanceTimersByTime(60_000);
  expect(asked).toHaveLength(2);
  other.page.end();
});

test('a device that was away when it was asked is asked again when it comes online, until it has answered', () => {
  vi.useFakeTimers();
  const asked: string[] = [];
  const page = { isTold: false, isFilled: false };
  const { broker, link } = open({
    connectQjMqtt: () => asked.push('set-up'),
    lacks: () => !page.isTold,
    reports: presenceOf('relay'),
  });
  link.whenLinked(() => asked.push('form'), { lacks: () => !page.isFilled });
  // Lets time pass, has the device announce itself, and returns whatever was asked since the last
  // look, including during the wait.
  const online = (after: number) => {
    vi.advanceTimersByTime(after);
    broker.say('returnisonlinerelay', '{"isOnLine":true}');
    return asked.splice(0);
  };
  // What the broker keeps comes with each subscription.
  expect(online(500)).toEqual(['set-up', 'form']);
  // But it may have come just now, and have missed the question.
  vi.advanceTimersByTime(500);
  // The announcement at 500 ms came within the 1000 ms allowed for an answer, so the link looked
  // again at 1000 ms and asked anew.
  expect(asked.splice(0)).toEqual(['set-up', 'form']);
  // That question doubled the patience to 2000 ms. The announcement at 2100 is 900 ms too early
  // and is dropped; the one at 3200 is late enough, and brings the set-up alone because the form
  // has its answer.
  page.isFilled = true;
  // On a line that is slower than that the page does not ask in a circle.
  expect([online(1100), online(1100)]).toEqual([[], ['set-up']]);
  page.isTold = true;
  expect(online(60_000)).toEqual([]);
});

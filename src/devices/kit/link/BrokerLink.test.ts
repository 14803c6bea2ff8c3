import { expect, onTestFinished, test, vi } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { userInput } from '../../../platform/input/userInput';
import { alerts } from '../../../shell/alerts';
import { emit } from '../../../shell/events';
import { setLanguage } from '../../../shell/i18n';
import { showOptimistically } from '../../../shell/links/optimisticUpdates';
import { mqttClient, mqttInit } from '../../../shell/links/mqtt';
import { mockBackEnd, mockBroker, mockNavigation } from '../../../testing/mocks';
import { advanceTime, flushPromises } from '../../../testing/time';
import { BusyOverlay } from './BusyOverlay';
import { BrokerLink, type BrokerLinkOptions, repeatQueriesWhenOnline } from './BrokerLink';

class Page extends Screen {}
let pageCount = 0;
function openLink(options: Partial<BrokerLinkOptions> = {}) {
  const broker = mockBroker();
  const page = new Page({ ...mockNavigation(), key: `page ${++pageCount}` });
  const link = new BrokerLink(page, { connectQjMqtt() {}, reportHandlers: {}, ...options });
  page.mount();
  link.open();
  onTestFinished(() => page.unmount());
  return { broker, page, link };
}

test.each<[topic: string, text: string, expectedCalls: string[]]>([
  ['plain', '{method:"front"}', ['readable', 'plain']],
  ['methods', '{method:"front",param:[1]}', ['readable', 'front 1 retained']],
  ['methods', '{method:"constructor"}', ['readable']],
  ['methods', '[1,2]', ['readable', 'list 1,2']],
  ['plain', '[1,2]', ['readable']],
  ['plain', 'null', ['readable']],
  ['plain', '{param:[1,', ['unreadable']],
  ['toString', '{}', ['readable']],
])('on the topic %s, %s runs the right handlers', (topic, text, expectedCalls) => {
  const calls: string[] = [];
  const consoleError = vi.spyOn(console, 'error');
  const { broker } = openLink({
    onMessage: (_, content) => calls.push(content === undefined ? 'unreadable' : 'readable'),
    reportHandlers: {
      plain: () => calls.push('plain'),
      methods: {
        front: ({ param }, { retained }) => calls.push(`front ${String(param)} ${retained ? 'retained' : ''}`),
      },
    },
    listHandlers: { methods: list => calls.push(`list ${list.join()}`) },
  });
  broker.deliver(topic, text, true);
  expect(calls).toEqual(expectedCalls);
  expect(consoleError).not.toHaveBeenCalled();
});

test('after the screen has closed, only commands and delayed writes are still sent, and only late successes are handled', async () => {
  vi.useFakeTimers();
  const { broker, page, link } = openLink();
  mockBackEnd({ '/api/saved': {}, '/api/refused': { success: false } });
  const steps: string[] = [];
  broker.isConnected = false;
  link.sendWhenConnected(() => link.publish('ordered', ''));
  page.runAfter(1500, () => steps.push('dropped'));
  page.delayCommandEvenIfClosed(1500, () => steps.push('delayed write'));
  for (const path of ['/api/saved', '/api/refused']) {
    const onSuccessAfterClose = () => steps.push(path);
    void page.requestOrShowError({ path }, {}, { onSuccessAfterClose }).then(() => steps.push('went on'));
  }
  page.unmount();
  await advanceTime(5000);
  expect(broker.sentMessages.map(({ topic }) => topic)).toEqual(['ordered']);
  await vi.waitFor(() => expect(steps.sort()).toEqual(['/api/saved', 'delayed write']));
});

test.each([
  ['the broker stays disconnected', false, 'off'],
  ['the broker reconnects', true, 'out'],
])(
  'rolls back optimistic updates whose commands are lost; for commands that can wait, %s',
  async (_, isReachable, expected) => {
    vi.useFakeTimers();
    const { broker, link } = openLink();
    Object.assign(broker, { isConnected: false, isReachable });
    const state = { output: 'off', lamp: 'off' };
    const setOutput = (output: string) =>
      showOptimistically(state, { output }, () => link.sendWhenConnected(() => link.publish('set', output)));
    showOptimistically(state, { lamp: 'on' }, () => link.publish('now or never', ''));
    // The second update replaces the value of the first.
    setOutput('on');
    setOutput('out');
    expect(state).toEqual({ output: 'out', lamp: 'off' });
    await flushPromises();
    expect(state.output).toBe(expected);
  },
);

test('without a connection, a tap shows one alert, and the overlay disappears', async () => {
  vi.useFakeTimers();
  setLanguage('en');
  const { broker, page, link } = openLink();
  const busy = new BusyOverlay(page);
  Object.assign(broker, { isConnected: false, isReachable: false });
  const sendTwoCommands = async () => {
    busy.caoZuoZhongEnable();
    for (let taps = 0; taps < 2; taps++) link.sendWhenConnected(() => link.publish('lost', ''));
    await flushPromises();
    return [busy.state.kaiGuanZheZhao, ...alerts.splice(0).map(({ message }) => message)];
  };
  expect(await sendTwoCommands()).toEqual([false]);
  userInput.recordInput();
  expect(await sendTwoCommands()).toEqual([false, 'Failed to send command, please check network connection']);
});

test.each([
  ['without a command', () => undefined],
  ['with a lost command', (link: BrokerLink) => link.sendWhenConnected(() => link.publish('lost', ''))],
])('after a reconnect %s, the screen queries its device once', async (_, whileDisconnected) => {
  vi.useFakeTimers();
  const queries: string[] = [];
  const { broker, link } = openLink({ connectQjMqtt: () => queries.push('set-up') });
  queries.length = 0;
  Object.assign(broker, { isConnected: false, isReachable: false });
  whileDisconnected(link);
  await advanceTime(100);
  broker.isReachable = true;
  mqttInit();
  await advanceTime(100);
  expect(queries).toEqual(['set-up']);
});

test.each([
  ['times out', () => vi.advanceTimersByTime(10_000)],
  ['is closed by the user', (busy: BusyOverlay) => busy.stopWaiting()],
])('when an overlay %s, the screen repeats its first queries once, without an overlay', (_, endWaiting) => {
  vi.useFakeTimers();
  const queries: string[] = [];
  const queryWithOverlay = (name: string) => {
    busy.caoZuoZhongEnable();
    queries.push(name);
  };
  const { page, link } = openLink({ connectQjMqtt: () => queries.push('set-up') });
  const other = openLink({ connectQjMqtt: () => queries.push('another page') });
  const busy = new BusyOverlay(page);
  link.queryOnConnect(() => queryWithOverlay('first read'));
  busy.hide();
  queries.length = 0;
  busy.caoZuoZhongEnable();
  endWaiting(busy);
  expect([queries, busy.state.kaiGuanZheZhao]).toEqual([['set-up', 'first read'], false]);
  vi.advanceTimersByTime(60_000);
  expect(queries).toHaveLength(2);
  other.page.unmount();
});

test('a screen only notices that its device is offline after a second, and queries it again after each interruption', () => {
  vi.useFakeTimers();
  const events: string[] = [];
  const { broker } = openLink({
    connectQjMqtt: () => events.push('query'),
    reportHandlers: {
      returnisonlinerelay: ({ isOnLine }) => events.push(isOnLine ? 'online' : 'offline'),
      status: () => events.push('status'),
    },
  });
  const reportOnline = (isOnLine: boolean, isStored = false) =>
    broker.deliver('returnisonlinerelay', JSON.stringify({ isOnLine }), isStored);
  const takeEvents = (ms = 0) => {
    vi.advanceTimersByTime(ms);
    return events.splice(0);
  };
  // The device is plugged in after the screen has opened, and misses the first queries.
  reportOnline(false, true);
  reportOnline(true);
  expect(takeEvents()).toEqual(['query', 'offline', 'online', 'query']);
  vi.advanceTimersByTime(1000);
  broker.deliver('status', '{}');
  expect(takeEvents(60_000)).toEqual(['query', 'status']);

  reportOnline(false);
  expect(takeEvents(900)).toEqual([]);
  reportOnline(true);
  expect(takeEvents()).toEqual(['online', 'query']);
  // The device wasn't ready, or the query was lost.
  expect(takeEvents(60_000)).toEqual(['query']);

  reportOnline(false);
  expect(takeEvents(900)).toEqual([]);
  reportOnline(false);
  expect(takeEvents(100)).toEqual(['offline']);
  reportOnline(true);
  broker.deliver('status', '{}');
  expect(takeEvents(60_000)).toEqual(['online', 'query', 'status']);

  // After each subscription, the broker delivers an outdated message before the device answers.
  reportOnline(false, true);
  reportOnline(true);
  expect(takeEvents(60_000)).toEqual(['online']);

  // The device was disconnected at the same time as the app, and comes back later.
  emit('mqttChongLian');
  reportOnline(false, true);
  expect(takeEvents(1000)).toEqual(['query', 'offline']);
  reportOnline(true);
  broker.deliver('status', '{}');
  expect(takeEvents(60_000)).toEqual(['online', 'query', 'status']);
});

test('repeats unanswered queries when the device comes online', () => {
  vi.useFakeTimers();
  const queries: string[] = [];
  const page = { hasStatus: false, hasFormData: false };
  const { broker, link } = openLink({
    connectQjMqtt: () => queries.push('set-up'),
    needsData: () => !page.hasStatus,
    reportHandlers: repeatQueriesWhenOnline('relay'),
  });
  link.queryOnConnect(() => queries.push('form'), { needsData: () => !page.hasFormData });
  const takeQueriesOnOnline = (ms: number) => {
    vi.advanceTimersByTime(ms);
    broker.deliver('returnisonlinerelay', '{"isOnLine":true}');
    return queries.splice(0);
  };
  // The broker stores the "online" message, and delivers it after each subscription.
  expect(takeQueriesOnOnline(500)).toEqual(['set-up', 'form']);
  // The device may have come online just after the first queries, so they are repeated once.
  vi.advanceTimersByTime(500);
  expect(queries.splice(0)).toEqual(['set-up', 'form']);
  page.hasFormData = true;
  // On a slow connection, the delay doubles, so that the screen doesn't query endlessly.
  expect([takeQueriesOnOnline(1100), takeQueriesOnOnline(1100)]).toEqual([[], ['set-up']]);
  page.hasStatus = true;
  expect(takeQueriesOnOnline(60_000)).toEqual([]);
});

test.each([true, false])(
  'finds out whether the device is online (%s) if other answers and stored reports are wrong',
  isOnline => {
    vi.useFakeTimers();
    const delays = [10, 150, 400, 900];
    const combinations = [undefined, true, false].flatMap(stored =>
      delays.flatMap(deviceDelay => delays.map(backEndDelay => ({ stored, deviceDelay, backEndDelay }))),
    );
    const outcomes = combinations.map(({ stored, deviceDelay, backEndDelay }) => {
      let shownOnline: unknown;
      let queryCount = 0;
      const query = () => mqttClient.publish('findisonlinerelay', '{}');
      const { broker, page } = openLink({
        connectQjMqtt: () => {
          if (stored !== undefined) setTimeout(() => report(stored, true), 5);
          setTimeout(query);
        },
        reportHandlers: { returnisonlinerelay: ({ isOnLine }) => void (shownOnline = isOnLine), status() {} },
      });
      const report = (isOnLine: boolean, isStored = false) =>
        broker.deliver('returnisonlinerelay', JSON.stringify({ isOnLine }), isStored);
      vi.mocked(mqttClient.publish).mockImplementation(() => {
        queryCount++;
        if (isOnline) setTimeout(() => report(true), deviceDelay);
        if (isOnline) setTimeout(() => broker.deliver('status', '{}'), deviceDelay);
        // The back end always believes that the device is offline.
        setTimeout(() => report(false), backEndDelay);
        return true;
      });
      vi.advanceTimersByTime(60_000);
      page.unmount();
      return { stored, deviceDelay, backEndDelay, shownOnline, queryCount };
    });
    expect(outcomes.filter(({ shownOnline, queryCount }) => shownOnline !== isOnline || queryCount > 10)).toEqual([]);
  },
);

test.each([
  { name: 'loses power after several short interruptions', interruptions: 4, interval: 400, isOnline: false },
  // The broker notices the end of the old connection only after the device has connected again.
  {
    name: 'has reconnected before the broker says that it is offline',
    interruptions: 1,
    interval: 6000,
    isOnline: true,
  },
])('shows the truth about a device that $name', ({ interruptions, interval, isOnline }) => {
  vi.useFakeTimers();
  let shownOnline: unknown;
  const { broker } = openLink({
    reportHandlers: { returnisonlinerelay: ({ isOnLine }) => void (shownOnline = isOnLine) },
  });
  const report = (isOnLine: boolean) => broker.deliver('returnisonlinerelay', JSON.stringify({ isOnLine }));
  report(true);
  for (let n = 0; n < interruptions; n++)
    for (const isOnLine of [false, true]) {
      vi.advanceTimersByTime(interval);
      report(isOnLine);
    }
  vi.advanceTimersByTime(interval);
  vi.mocked(mqttClient.publish).mockImplementation(() => {
    if (isOnline) setTimeout(() => report(true), 100);
    return true;
  });
  report(false);
  vi.advanceTimersByTime(10_000);
  expect(shownOnline).toBe(isOnline);
});

test('a screen notices that its device is offline, even after interruptions that have become longer each time', () => {
  vi.useFakeTimers();
  let shownOnline: unknown;
  const { broker } = openLink({
    reportHandlers: { returnisonlinerelay: ({ isOnLine }) => void (shownOnline = isOnLine) },
  });
  const report = (isOnLine: boolean) => broker.deliver('returnisonlinerelay', JSON.stringify({ isOnLine }));
  for (const seconds of [3, 4, 7, 19, 70]) {
    report(true);
    vi.advanceTimersByTime(2000);
    report(false);
    vi.advanceTimersByTime(seconds * 1000);
  }
  report(true);
  vi.advanceTimersByTime(2000);
  report(false);
  vi.advanceTimersByTime(20_000);
  expect(shownOnline).toBe(false);
});

test('a device that reports counts as online, even if everybody else says the opposite', () => {
  vi.useFakeTimers();
  const shown: unknown[] = [];
  const { broker } = openLink({
    reportHandlers: {
      returnisonlinerelay: ({ isOnLine, version }) => shown.push([isOnLine, version]),
      status: () => shown.push('status'),
    },
  });
  broker.deliver('returnisonlinerelay', '{isOnLine:false,version:"V1"}');
  // Most modules leave out the version when they go offline. Settings pages still need it.
  broker.deliver('returnisonlinerelay', '{isOnLine:false}');
  // A stored report may be older than that.
  broker.deliver('status', '{}', true);
  broker.deliver('status', '{}');
  expect(shown.splice(0)).toEqual([[false, 'V1'], [false, undefined], 'status', [true, 'V1'], 'status']);
  broker.deliver('returnisonlinerelay', '{isOnLine:false}');
  vi.advanceTimersByTime(900);
  broker.deliver('status', '{}');
  vi.advanceTimersByTime(60_000);
  expect(shown.splice(0)).toEqual(['status']);
  // Another subscription delivers the stored report again, also after a reconnect.
  broker.deliver('status', '{}', true);
  emit('mqttChongLian');
  broker.deliver('status', '{}', true);
  expect(shown).toEqual([]);
});

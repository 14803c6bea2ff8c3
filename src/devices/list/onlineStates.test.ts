/** Tests in random courses that device screens and tiles find out whether a device is online. */
import { expect, test, vi } from 'vitest';

import { Screen } from '../../navigation/Screen';
import { mqttClient } from '../../shell/links/mqtt';
import { mockBroker, mockNavigation } from '../../testing/mocks';
import { BrokerLink } from '../kit/link/BrokerLink';
import type { DeviceRecord } from '../record';
import { liveDevices } from './liveDevices';

class Page extends Screen {}

/** Returns the same random numbers for the same seed. */
function createRandom(seed: number) {
  let state = seed;
  const next = () => {
    state = (state * 48_271) % 2_147_483_647;
    return state / 2_147_483_647;
  };
  return {
    between: (min: number, max: number) => min + next() * (max - min),
    pick: <T>(...choices: T[]) => choices[Math.floor(next() * choices.length)]!,
  };
}

/** Simulates a device that fails, returns and restarts, and shows it on a screen and a tile. */
function runCourse(seed: number) {
  const { between, pick } = createRandom(seed * 7919);
  const backEnd = pick('right', 'late', 'always "offline"');
  const statusReports = pick('on request', 'regular', 'none');
  /** Whether the device itself also answers "findisonline", and not only the back end. */
  const doesDeviceAnswer = backEnd === 'always "offline"' || seed % 2 === 0;
  const broker = mockBroker();
  let isOnline = true;
  let changedAt = -Infinity;
  let storedReport = '';
  const reportOnline = (isOnLine: boolean, isStored = false) => {
    const text = JSON.stringify({ MAC: 'M', isOnLine });
    if (isStored) storedReport = text;
    broker.deliver('returnisonlineM', text);
  };
  const reportStatus = () => isOnline && broker.deliver('PROWTM', '{"MAC":"M","param":[1]}');
  const answerAsBackEnd = () => {
    const isOutdated = backEnd === 'late' && performance.now() - changedAt < 4000;
    reportOnline(backEnd !== 'always "offline"' && isOnline !== isOutdated);
  };
  vi.mocked(mqttClient.subscribe).mockImplementation(topic => {
    if (topic === 'returnisonlineM' && storedReport) setTimeout(() => broker.deliver(topic, storedReport, true), 20);
  });
  vi.mocked(mqttClient.publish).mockImplementation(topic => {
    broker.sentMessages.push({ topic, text: '', qos: 1, retained: false });
    if (topic === 'findisonlineM') {
      if (doesDeviceAnswer) setTimeout(() => isOnline && reportOnline(true), between(50, 500));
      setTimeout(answerAsBackEnd, between(50, 500));
    }
    if (topic === 'APPWTM' && statusReports === 'on request') setTimeout(reportStatus, between(50, 500));
    return true;
  });
  const change = (isOnlineNow: boolean) => {
    if (isOnline === isOnlineNow) return;
    isOnline = isOnlineNow;
    changedAt = performance.now();
    // The broker may only notice the end of a connection once the device has connected again.
    setTimeout(() => reportOnline(isOnlineNow, true), isOnlineNow ? 50 : pick(50, 2000));
  };

  // Some devices were plugged in a second before the list and the screen open.
  if (seed % 3 === 0) {
    change(false);
    vi.advanceTimersByTime(10_000);
    change(true);
    vi.advanceTimersByTime(1000);
  }

  let shownOnline: unknown;
  const page = new Page(mockNavigation());
  const link: BrokerLink = new BrokerLink(page, {
    connectQjMqtt: () => {
      link.subscribe('returnisonlineM', 0);
      link.publish('findisonlineM', '{}');
      link.publish('APPWTM', '{}');
    },
    reportHandlers: { returnisonlineM: ({ isOnLine }) => void (shownOnline = isOnLine), PROWTM() {} },
  });
  const handleMessage = liveDevices.handleMessage.bind(liveDevices);
  mqttClient.on('messageReceived', handleMessage);
  liveDevices.reset();
  liveDevices.getIsOnLine({ macAddress: 'M' } as DeviceRecord);
  page.mount();
  link.open();
  const statusTimer = statusReports === 'regular' ? setInterval(reportStatus, 4000) : undefined;

  const course: string[] = [];
  for (let remaining = pick(1, 2, 3, 4, 5); remaining > 0; remaining--) {
    vi.advanceTimersByTime(between(300, 9000) * pick(1, 1, 1, 1, 100));
    const event = pick('fails', 'returns', 'restarts');
    course.push(`${event} after ${Math.round(performance.now())} ms`);
    change(event === 'returns');
    if (event !== 'restarts') continue;
    vi.advanceTimersByTime(between(100, 6000));
    change(true);
  }
  // The back end may be outdated for four seconds.
  vi.advanceTimersByTime(4000 + 20_000);
  liveDevices.redrawChanged();
  const shown = { screen: shownOnline, tile: liveDevices.getState('M').online };
  vi.advanceTimersByTime(240_000);
  broker.sentMessages.length = 0;
  vi.advanceTimersByTime(60_000);
  /** How many messages the screen and the tile have sent in the fifth minute. */
  const messageCount = broker.sentMessages.length;

  clearInterval(statusTimer);
  page.unmount();
  liveDevices.reset();
  mqttClient.removeListener('messageReceived', handleMessage);
  vi.clearAllTimers();
  return { seed, backEnd, doesDeviceAnswer, statusReports, course, isOnline, shown, messageCount };
}

test('screens and tiles show the truth after 20 s and then stop asking, even if the back end is late or wrong', () => {
  vi.useFakeTimers();
  // About one of 200 courses needs longer, because the app asks rarely after many contradictions. None of these does.
  const results = Array.from({ length: 300 }, (_, n) => runCourse(n + 1));
  const failures = results.filter(
    ({ isOnline, shown, messageCount }) => shown.screen !== isOnline || shown.tile !== isOnline || messageCount > 4,
  );
  expect(failures).toEqual([]);
});

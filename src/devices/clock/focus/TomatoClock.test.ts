import { expect, test, vi } from 'vitest';

import { emit } from '../../../shell/events';
import { discardBrokerCalls } from '../../../testing/mocks';
import {
  confirmAlert,
  queryTexts,
  commandText,
  mocks,
  mac,
  afterOpening,
  openClockScreen,
  sendReport,
  takeClockCalls,
  setUpClockTests,
  testOpeningCalls,
  testSentTexts,
  withReports,
} from '../../../testing/clock';
import { advanceTime, flushPromises } from '../../../testing/time';
import { parseTomatoStatus } from './plans';
import { TomatoClock } from './TomatoClock';

setUpClockTests();

const openTimer = (state: number) =>
  openClockScreen(TomatoClock, { macAddress: mac, data: parseTomatoStatus([state, 0, 0, 0, 0, 25, 1200]) });

testOpeningCalls([
  [
    'an idle timer',
    () => openTimer(0),
    [commandText('tomatoctl', 1), '+PROWT 1', ...queryTexts('tomatolist', 'tomato')],
  ],
  ['a running timer', () => openTimer(2), ['+PROWT 1', ...queryTexts('tomatolist', 'tomato')]],
]);

testSentTexts([
  [
    'pausing',
    afterOpening(
      () => openTimer(2),
      screen => screen.togglePause(),
    ),
    commandText('tomatoctl', 0),
  ],
  [
    'trying to pause a rest period',
    afterOpening(
      withReports(() => openTimer(2), { tomato: [2, 1, 0, 0, 0, 5, 300] }),
      screen => screen.togglePause(),
    ),
  ],
  [
    'clearing the count of a plan',
    afterOpening(
      () => openTimer(2),
      screen => [screen.confirmClear(), confirmAlert()],
    ),
    commandText('tomatoctl', 3),
    ...queryTexts('tomatolist'),
  ],
]);

test('counts down from the last report, also after the phone has slept', async () => {
  const { state } = openTimer(2);
  expect([state.durationTime, state.progress]).toEqual([1200, expect.closeTo(0.2)]);
  vi.setSystemTime(Date.now() + 450_000);
  await advanceTime(50);
  expect([state.durationTime, state.progress]).toEqual([750, expect.closeTo(0.5)]);
  sendReport('tomato', [2, 0, 0, 0, 0, 0, 1]);
  expect([state.durationTime, state.progress]).toEqual([1, 0]);
  await advanceTime(1000);
  expect([state.durationTime, state.progress, vi.getTimerCount()]).toEqual([0, 0, 0]);
});

test.each([
  ['confirmStop', 2],
  ['confirmClear', 3],
] as const)('does not restart a paused timer if %s had to wait for the broker', async (button, code) => {
  const screen = openTimer(1);
  discardBrokerCalls();
  mocks.broker.isConnected = false;
  screen[button]();
  confirmAlert();
  if (screen.mockedNavigation.closeCount) screen.unmount();
  await flushPromises();
  expect(takeClockCalls().filter(step => step.includes('tomatoctl'))).toEqual([commandText('tomatoctl', code)]);
});

test('queries a paused timer after a reconnect, but does not start it', () => {
  openTimer(1);
  discardBrokerCalls();
  emit('mqttChongLian');
  expect(takeClockCalls()).toEqual(['+PROWT 1', ...queryTexts('tomatolist', 'tomato')]);
});

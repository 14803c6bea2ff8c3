import { expect, test, vi } from 'vitest';

import { emit } from '../../../shell/events';
import {
  confirmAlert,
  requestTexts,
  command,
  mocks,
  mac,
  afterOpening,
  openClockScreen,
  advanceTime,
  sendReport,
  takeClockCalls,
  setUpClockTests,
  testOpenings,
  testSentTexts,
  withReports,
} from '../../../testing/clock';
import { parseTomatoStatus } from './plans';
import { TomatoClock } from './TomatoClock';

setUpClockTests();

const openTimer = (state: number) =>
  openClockScreen(TomatoClock, { macAddress: mac, data: parseTomatoStatus([state, 0, 0, 0, 0, 25, 1200]) });

testOpenings([
  ['idle timer', () => openTimer(0), [command('tomatoctl', 1), '+PROWT 1', ...requestTexts('tomatolist', 'tomato')]],
  ['running timer', () => openTimer(2), ['+PROWT 1', ...requestTexts('tomatolist', 'tomato')]],
]);

testSentTexts([
  [
    'a pause',
    afterOpening(
      () => openTimer(2),
      screen => screen.togglePause(),
    ),
    command('tomatoctl', 0),
  ],
  [
    'a pause while at rest',
    afterOpening(
      withReports(() => openTimer(2), { tomato: [2, 1, 0, 0, 0, 5, 300] }),
      screen => screen.togglePause(),
    ),
  ],
  [
    'a plan cleared',
    afterOpening(
      () => openTimer(2),
      screen => [screen.clear(), confirmAlert()],
    ),
    command('tomatoctl', 3),
    ...requestTexts('tomatolist'),
  ],
]);

test('counts from the last report, also across a sleep of the phone', async () => {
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
  ['stop', 2],
  ['clear', 3],
] as const)('a paused timer is not started again after a %s that waited for the broker', async (button, code) => {
  const screen = openTimer(1);
  takeClockCalls();
  mocks.broker.isUp = false;
  screen[button]();
  confirmAlert();
  if (screen.mockedNavigation.closeCount) screen.unmount();
  await advanceTime();
  expect(takeClockCalls().filter(step => step.includes('tomatoctl'))).toEqual([command('tomatoctl', code)]);
});

test('after an outage a paused timer is asked for, and not started', () => {
  openTimer(1);
  takeClockCalls();
  emit('mqttChongLian');
  expect(takeClockCalls()).toEqual(['+PROWT 1', ...requestTexts('tomatolist', 'tomato')]);
});

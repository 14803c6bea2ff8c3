import { expect, test, vi } from 'vitest';

import { emit } from '../../../shell/events';
import {
  agree,
  asked,
  command,
  desk,
  mac,
  on,
  open,
  pass,
  says,
  steps,
  testClock,
  testOpenings,
  testTexts,
  withReports,
} from '../../../testing/clock';
import { statusOf } from './plans';
import { TomatoClock } from './TomatoClock';

testClock();

const face = (state: number) => open(TomatoClock, { macAddress: mac, data: statusOf([state, 0, 0, 0, 0, 25, 1200]) });

testOpenings([
  ['idle timer', () => face(0), [command('tomatoctl', 1), '+PROWT 1', ...asked('tomatolist', 'tomato')]],
  ['running timer', () => face(2), ['+PROWT 1', ...asked('tomatolist', 'tomato')]],
]);

testTexts([
  [
    'a pause',
    on(
      () => face(2),
      screen => screen.playOrPause(),
    ),
    command('tomatoctl', 0),
  ],
  [
    'a pause while at rest',
    on(
      withReports(() => face(2), { tomato: [2, 1, 0, 0, 0, 5, 300] }),
      screen => screen.playOrPause(),
    ),
  ],
  [
    'a plan cleared',
    on(
      () => face(2),
      screen => [screen.clear(), agree()],
    ),
    command('tomatoctl', 3),
    ...asked('tomatolist'),
  ],
]);

test('counts from the last report, also across a sleep of the phone', async () => {
  const { state } = face(2);
  expect([state.durationTime, state.progress]).toEqual([1200, expect.closeTo(0.2)]);
  vi.setSystemTime(Date.now() + 450_000);
  await pass(50);
  expect([state.durationTime, state.progress]).toEqual([750, expect.closeTo(0.5)]);
  says('tomato', [2, 0, 0, 0, 0, 0, 1]);
  expect([state.durationTime, state.progress]).toEqual([1, 0]);
  await pass(1000);
  expect([state.durationTime, state.progress, vi.getTimerCount()]).toEqual([0, 0, 0]);
});

test.each([
  ['stop', 2],
  ['clear', 3],
] as const)('a paused timer is not started again after a %s that waited for the broker', async (button, code) => {
  const screen = face(1);
  steps();
  desk.broker.up = false;
  screen[button]();
  agree();
  if (screen.seen.closed) screen.end();
  await pass();
  expect(steps().filter(step => step.includes('tomatoctl'))).toEqual([command('tomatoctl', code)]);
});

test('after an outage a paused timer is asked for, and not started', () => {
  face(1);
  steps();
  emit('mqttChongLian');
  expect(steps()).toEqual(['+PROWT 1', ...asked('tomatolist', 'tomato')]);
});

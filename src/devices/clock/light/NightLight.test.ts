import { expect, test } from 'vitest';

import {
  requestTexts,
  deviceScreenBelow,
  command,
  afterOpening,
  openClockScreen,
  advanceTime,
  sendReport,
  takeClockCalls,
  setUpClockTests,
  testOpenings,
  testSentTexts,
} from '../../../testing/clock';
import { NightLight } from './NightLight';

setUpClockTests();

const openNightLight = (lightParams = [1, 0, 0, 33, 33, 33]) =>
  openClockScreen(NightLight, { ...deviceScreenBelow(), lightParams });

testOpenings([['night light', openNightLight, ['+PROWT 1', ...requestTexts('light')]]]);

testSentTexts([
  ['an effect', afterOpening(openNightLight, screen => screen.setMode(2)), command('moonmode', 2)],
  ['lamp off', afterOpening(openNightLight, screen => screen.onKaiguanPress()), command('lightsw', 0)],
  [
    'a colour',
    afterOpening(openNightLight, screen => screen.setColor({ h: -90.5, s: 49.9, v: 80 })),
    command('lightcolor', '[269,49,80]'),
  ],
]);

test('follows the clock without a word, and sends one colour in its window', async () => {
  const screen = openNightLight();
  takeClockCalls();
  sendReport('light', [0, 0, 3, 270, 33, 33]);
  sendReport('light', [0, 0, 3, 200, 50, 80]);
  expect(screen.state).toEqual({ lightOpen: false, mode: 3, color: { h: 200, s: 50, v: 80 } });
  expect(takeClockCalls()).toEqual([]);
  screen.setColor({ h: 10, s: 10, v: 10 });
  await advanceTime(400);
  screen.setColor({ h: 20, s: 10, v: 10 });
  await advanceTime(2000);
  expect(takeClockCalls()).toEqual([command('lightcolor', '[10,10,10]')]);
});

test('sends no colour and no switch before the lamp is known', () => {
  const screen = openNightLight([0, 0, 0, 0, 0, 0]);
  takeClockCalls();
  sendReport('light', [1, 0]);
  screen.setColor({ h: 120, s: 100, v: 100 });
  screen.onKaiguanPress();
  expect([takeClockCalls(), screen.state.mode]).toEqual([[], undefined]);
});

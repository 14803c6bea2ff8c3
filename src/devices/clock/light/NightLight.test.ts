import { expect, test } from 'vitest';

import {
  asked,
  below,
  command,
  on,
  open,
  pass,
  says,
  steps,
  testClock,
  testOpenings,
  testTexts,
} from '../../../testing/clock';
import { NightLight } from './NightLight';

testClock();

const light = (lightParams = [1, 0, 0, 33, 33, 33]) => open(NightLight, { ...below(), lightParams });

testOpenings([['night light', light, ['+PROWT 1', ...asked('light')]]]);

testTexts([
  ['an effect', on(light, screen => screen.chooseMode(2)), command('moonmode', 2)],
  ['lamp off', on(light, screen => screen.onKaiguanPress()), command('lightsw', 0)],
  [
    'a colour',
    on(light, screen => screen.completeColor({ h: -90.5, s: 49.9, v: 80 })),
    command('lightcolor', '[269,49,80]'),
  ],
]);

test('follows the clock without a word, and sends one colour in its window', async () => {
  const screen = light();
  steps();
  says('light', [0, 0, 3, 270, 33, 33]);
  says('light', [0, 0, 3, 200, 50, 80]);
  expect(screen.state).toEqual({ lightOpen: false, mode: 3, color: { h: 200, s: 50, v: 80 } });
  expect(steps()).toEqual([]);
  screen.completeColor({ h: 10, s: 10, v: 10 });
  await pass(400);
  screen.completeColor({ h: 20, s: 10, v: 10 });
  await pass(2000);
  expect(steps()).toEqual([command('lightcolor', '[10,10,10]')]);
});

test('sends no colour and no switch before the lamp is known', () => {
  const screen = light([0, 0, 0, 0, 0, 0]);
  steps();
  says('light', [1, 0]);
  screen.completeColor({ h: 120, s: 100, v: 100 });
  screen.onKaiguanPress();
  expect([steps(), screen.state.mode]).toEqual([[], undefined]);
});

import { expect, test, vi } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { emit } from '../../../shell/events';
import {
  agree,
  asked,
  below,
  command,
  on,
  open,
  says,
  steps,
  testClock,
  testOpenings,
  testTexts,
  withReports,
} from '../../../testing/clock';
import { Tomato } from './Tomato';
import { TomatoClock } from './TomatoClock';

testClock();

const plans = [
  ['Work', 25, 5, 1, 3],
  ['', 15, 0, 0, 0, 9],
];
const focus = withReports(() => open(Tomato, below()), { tomatolist: plans, tomato: [0, 0, 0, 0, 0, 25, 1500] });

testOpenings([['plans', () => open(Tomato, below()), ['+PROWT 1', ...asked('tomatolist', 'tomato')]]]);

testTexts([
  [
    'a plan with an emptied field',
    on(focus, screen => {
      screen.edit(1);
      screen.change({ name: 'Read', focus: '' });
      screen.save();
    }),
    command('tomatoset', '["Read","",0,0,0,9],"index":1'),
  ],
  [
    'another plan',
    on(focus, screen => {
      screen.start(1);
      agree();
    }),
    command('tomatofocus', 1),
  ],
  ['the face closed', on(focus, () => emit('getTomatoInfo')), ...asked('tomatolist', 'tomato')],
]);

test('a running timer opens its face once, and only when the plans are known', () => {
  const screen = open(Tomato, below());
  const running = [2, 0, 0, 0, 1, 15, 600];
  says('tomato', running);
  says('tomatolist', plans);
  expect(screen.seen.opened).toEqual([]);
  says('tomato', running);
  says('tomato', running);
  expect(screen.seen.opened).toMatchObject([[expect.stringContaining('TomatoClock'), { index: 1 }]]);
});

test('a saved plan leaves alone what the clock has counted meanwhile, and opens as it was saved', () => {
  const screen = focus();
  screen.edit(0);
  screen.change({ rest: 7 });
  says('tomatolist', [['Work', 25, 5, 1, 4]]);
  steps();
  screen.save();
  screen.edit(0);
  expect([steps(), screen.state.editItem?.rest]).toEqual([[command('tomatoset', '["Work",25,7,1,4],"index":0')], 7]);
});

test('a plan that the clock has missed is shown again as it stands there', async () => {
  const screen = focus();
  screen.edit(0);
  screen.change({ focus: 50 });
  screen.save();
  steps();
  screen.edit(0);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(steps()).toEqual([]);
  screen.state.editItem = undefined;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(steps()).toEqual(asked('tomatolist'));
  says('tomatolist', plans);
  expect(screen.state.list[0]?.focus).toBe(25);
});

test('a plan starts again right after it was given up', () => {
  const screen = open(Tomato, below());
  says('tomatolist', plans);
  says('tomato', [2, 0, 0, 0, 0, 25, 600]);
  const face = () => open(TomatoClock, screen.seen.opened.at(-1)![1]!);
  face().stop();
  agree();
  steps();
  screen.start(0);
  face();
  expect(steps()).toContain(command('tomatoctl', 1));
});

test('another plan than the current one is asked about first', () => {
  const screen = focus();
  screen.start(1);
  expect([alerts[0]?.title, screen.seen.opened]).toEqual(['Focusing on "Work". Do you want to switch?', []]);
});

import { expect, test } from 'vitest';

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
  testClock,
  testOpenings,
  testTexts,
  withReports,
} from '../../../testing/clock';
import { Tomato } from './Tomato';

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

test('another plan than the current one is asked about first', () => {
  const screen = focus();
  screen.start(1);
  expect([alerts[0]?.title, screen.seen.opened]).toEqual(['Focusing on "Work". Do you want to switch?', []]);
});

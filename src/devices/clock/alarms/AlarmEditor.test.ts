import { expect, test } from 'vitest';

import { emit } from '../../../shell/events';
import { command, desk, mac, on, open, pass, steps, testClock, testOpenings, testTexts } from '../../../testing/clock';
import { AlarmEditor } from './AlarmEditor';

testClock();

const editor = () => open(AlarmEditor, { macAddress: mac, index: 2, data: [' ', 7, 5, 62, 0, 1, 0, 'new'] });

testOpenings([['alarm editor', editor, []]]);

testTexts([
  ['an alarm unchanged', on(editor, screen => screen.header('handleCustomButtonPress'))],
  [
    'an alarm changed in a picker',
    on(editor, screen => {
      emit('refAlarmChongFu', [' ', 7, 5, 65, 0, 1, 0, 'new']);
      screen.header('handleCustomButtonPress');
    }),
    command('alarmset', '[" ",7,5,65,1,1,0,"new"],"index":2'),
  ],
]);

test.each([
  ['stays', [command('alarmset', '[" ",9,5,62,1,1,0,"new"],"index":2')]],
  ['cancels', []],
])('an alarm saved twice during an outage is written once at most: the user %s', async (then, expected) => {
  const screen = editor();
  for (const hour of [8, 9]) {
    desk.broker.up = false;
    screen.change({ hour });
    screen.header('handleCustomButtonPress');
  }
  desk.broker.up = true;
  if (then === 'cancels') screen.end();
  await pass();
  expect([steps(), screen.seen.closed]).toEqual([expected, expected.length]);
});

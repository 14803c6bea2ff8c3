import { expect, test } from 'vitest';

import { emit } from '../../../shell/events';
import {
  below,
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
} from '../../../testing/clock';
import { AlarmEditor } from './AlarmEditor';
import { AlarmList } from './AlarmList';

testClock();

const alarm = (hour: number) => [' ', hour, 5, 62, 0, 1, 0, 'new'];

function fromList() {
  const list = open(AlarmList, below());
  says('alarmlist', [null, null, alarm(7)]);
  list.edit(2);
  return { list, screen: open(AlarmEditor, list.seen.opened[0]![1]!) };
}
const editor = () => fromList().screen;

testOpenings([['alarm editor', () => open(AlarmEditor, { macAddress: mac, data: alarm(7) }), []]]);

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
  [{ label: 'Tea' }, '"Tea",8,5'],
  [{ minute: 30 }, '" ",7,30'],
])(
  '%j leaves alone what another phone has changed, but for the rest of its time; so does the next tap in the list',
  (changes, saved) => {
    const { list, screen } = fromList();
    says('alarmlist', [null, null, alarm(8)]);
    screen.change(changes);
    screen.header('handleCustomButtonPress');
    steps();
    list.change(2, { enabled: 0 });
    expect(steps()).toEqual([command('alarmset', `[${saved},62,0,1,0,"new"],"index":2`)]);
  },
);

test.each([
  ['stays', [command('alarmset', '[" ",9,5,62,1,1,0,"new"],"index":2')]],
  ['cancels', []],
])('an alarm saved twice during an outage is written once at most: the user %s', async (then, expected) => {
  const screen = editor();
  steps();
  for (const hour of [8, 9]) {
    desk.broker.up = false;
    screen.change({ hour });
    screen.header('handleCustomButtonPress');
  }
  desk.broker.up = true;
  if (then === 'cancels') screen.end();
  await pass();
  expect([steps().filter(step => step.includes('alarmset')), screen.seen.closed]).toEqual([expected, expected.length]);
});

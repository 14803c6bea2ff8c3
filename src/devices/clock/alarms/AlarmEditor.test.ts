import { expect, test } from 'vitest';

import { emit } from '../../../shell/events';
import {
  deviceScreenBelow,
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
} from '../../../testing/clock';
import { AlarmEditor } from './AlarmEditor';
import { AlarmList } from './AlarmList';

setUpClockTests();

const alarmRecord = (hour: number) => [' ', hour, 5, 62, 0, 1, 0, 'new'];

function openFromList() {
  const list = openClockScreen(AlarmList, deviceScreenBelow());
  sendReport('alarmlist', [null, null, alarmRecord(7)]);
  list.openEditor(2);
  return { list, screen: openClockScreen(AlarmEditor, list.mockedNavigation.openedRoutes[0]![1]!) };
}
const openEditor = () => openFromList().screen;

testOpenings([['alarm editor', () => openClockScreen(AlarmEditor, { macAddress: mac, data: alarmRecord(7) }), []]]);

testSentTexts([
  ['an alarm unchanged', afterOpening(openEditor, screen => screen.callHeaderAction('handleCustomButtonPress'))],
  [
    'an alarm changed in a picker',
    afterOpening(openEditor, screen => {
      emit('refAlarmChongFu', [' ', 7, 5, 65, 0, 1, 0, 'new']);
      screen.callHeaderAction('handleCustomButtonPress');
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
    const { list, screen } = openFromList();
    sendReport('alarmlist', [null, null, alarmRecord(8)]);
    screen.change(changes);
    screen.callHeaderAction('handleCustomButtonPress');
    takeClockCalls();
    list.change(2, { enabled: 0 });
    expect(takeClockCalls()).toEqual([command('alarmset', `[${saved},62,0,1,0,"new"],"index":2`)]);
  },
);

test.each([
  ['stays', [command('alarmset', '[" ",9,5,62,1,1,0,"new"],"index":2')]],
  ['cancels', []],
])('an alarm saved twice during an outage is written once at most: the user %s', async (userDecision, expected) => {
  const screen = openEditor();
  takeClockCalls();
  for (const hour of [8, 9]) {
    mocks.broker.isUp = false;
    screen.change({ hour });
    screen.callHeaderAction('handleCustomButtonPress');
  }
  mocks.broker.isUp = true;
  if (userDecision === 'cancels') screen.unmount();
  await advanceTime();
  expect([takeClockCalls().filter(step => step.includes('alarmset')), screen.mockedNavigation.closeCount]).toEqual([
    expected,
    expected.length,
  ]);
});

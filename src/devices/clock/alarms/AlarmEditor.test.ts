import { expect, test } from 'vitest';

import { emit } from '../../../shell/events';
import { discardBrokerCalls } from '../../../testing/mocks';
import {
  subpageParams,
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
} from '../../../testing/clock';
import { flushPromises } from '../../../testing/time';
import { AlarmEditor } from './AlarmEditor';
import { AlarmList } from './AlarmList';

setUpClockTests();

const alarmRecord = (hour: number, enabled = 0) => [' ', hour, 5, 62, enabled, 1, 0, 'new'];

function openFromList(enabled?: number) {
  const list = openClockScreen(AlarmList, subpageParams());
  sendReport('alarmlist', [null, null, alarmRecord(7, enabled)]);
  list.openEditor(2);
  return { list, screen: openClockScreen(AlarmEditor, list.mockedNavigation.openedRoutes[0]![1]!) };
}
const openEditor = () => openFromList().screen;

testOpeningCalls([
  ['the alarm editor', () => openClockScreen(AlarmEditor, { macAddress: mac, data: alarmRecord(7) }), []],
]);

testSentTexts([
  [
    'saving an unchanged alarm that is on',
    afterOpening(
      () => openFromList(1).screen,
      screen => screen.callHeaderAction('handleCustomButtonPress'),
    ),
  ],
  [
    'saving an unchanged alarm that is off',
    afterOpening(openEditor, screen => screen.callHeaderAction('handleCustomButtonPress')),
  ],
  [
    'saving an alarm after changing its days in the picker',
    afterOpening(openEditor, screen => {
      emit('refAlarmChongFu', [' ', 7, 5, 65, 0, 1, 0, 'new']);
      screen.callHeaderAction('handleCustomButtonPress');
    }),
    commandText('alarmset', '[" ",7,5,65,1,1,0,"new"],"index":2'),
  ],
]);

test.each([
  [{ label: 'Tea' }, '"Tea",8,5'],
  [{ minute: 30 }, '" ",7,30'],
])(
  'saving %j keeps changes from another phone, except for the time if hour or minute was changed',
  (changes, saved) => {
    const { list, screen } = openFromList();
    sendReport('alarmlist', [null, null, alarmRecord(8)]);
    screen.changeAlarm(changes);
    screen.callHeaderAction('handleCustomButtonPress');
    discardBrokerCalls();
    list.changeAlarm(2, { enabled: 0 });
    expect(takeClockCalls()).toEqual([commandText('alarmset', `[${saved},62,0,1,0,"new"],"index":2`)]);
  },
);

test.each([
  ['stays', [commandText('alarmset', '[" ",9,5,62,1,1,0,"new"],"index":2')]],
  ['cancels', []],
])(
  'an alarm that was saved twice while disconnected is sent at most once: the user %s',
  async (userDecision, expected) => {
    const screen = openEditor();
    discardBrokerCalls();
    for (const hour of [8, 9]) {
      mocks.broker.isConnected = false;
      screen.changeAlarm({ hour });
      screen.callHeaderAction('handleCustomButtonPress');
    }
    mocks.broker.isConnected = true;
    if (userDecision === 'cancels') screen.unmount();
    await flushPromises();
    expect([takeClockCalls().filter(step => step.includes('alarmset')), screen.mockedNavigation.closeCount]).toEqual([
      expected,
      expected.length,
    ]);
  },
);

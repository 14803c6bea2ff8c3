import { expect, test } from 'vitest';

import {
  queryTexts,
  subpageParams,
  commandText,
  mocks,
  afterOpening,
  openClockScreen,
  setUpClockTests,
  testOpeningCalls,
  testSentTexts,
  withReports,
} from '../../../testing/clock';
import { flushPromises } from '../../../testing/time';
import { AlarmList } from './AlarmList';

setUpClockTests();

const openAlarms = withReports(() => openClockScreen(AlarmList, subpageParams()), {
  alarmlist: [null, ['a"b', 7, 5, 0, 2, 1, 0]],
});

testOpeningCalls([
  ['the alarm list', () => openClockScreen(AlarmList, subpageParams()), ['+PROWT 1', ...queryTexts('alarmlist')]],
]);

testSentTexts([
  [
    'turning on an alarm',
    afterOpening(openAlarms, screen => screen.changeAlarm(1, { enabled: 1 })),
    commandText('alarmset', '["a\\"b",7,5,0,1,1,0],"index":1'),
  ],
]);

test('shows the old state of an alarm again if the command is lost', async () => {
  const screen = openAlarms();
  const reported = screen.state.rows;
  Object.assign(mocks.broker, { isConnected: false, isReachable: false });
  screen.changeAlarm(1, { enabled: 1 });
  expect(screen.state.rows[1]?.enabled).toBe(1);
  await flushPromises();
  expect(screen.state.rows).toEqual(reported);
});

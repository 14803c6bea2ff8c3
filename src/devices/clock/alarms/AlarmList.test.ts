import { expect, test } from 'vitest';

import {
  requestTexts,
  deviceScreenBelow,
  command,
  mocks,
  afterOpening,
  openClockScreen,
  advanceTime,
  setUpClockTests,
  testOpenings,
  testSentTexts,
  withReports,
} from '../../../testing/clock';
import { AlarmList } from './AlarmList';

setUpClockTests();

const openAlarms = withReports(() => openClockScreen(AlarmList, deviceScreenBelow()), {
  alarmlist: [null, ['a"b', 7, 5, 0, 2, 1, 0]],
});

testOpenings([
  ['alarms', () => openClockScreen(AlarmList, deviceScreenBelow()), ['+PROWT 1', ...requestTexts('alarmlist')]],
]);

testSentTexts([
  [
    'an alarm switched',
    afterOpening(openAlarms, screen => screen.change(1, { enabled: 1 })),
    command('alarmset', '["a\\"b",7,5,0,1,1,0],"index":1'),
  ],
]);

test('an alarm whose switching never left reads as before', async () => {
  const screen = openAlarms();
  const reported = screen.state.rows;
  Object.assign(mocks.broker, { isUp: false, isReachable: false });
  screen.change(1, { enabled: 1 });
  expect(screen.state.rows[1]?.enabled).toBe(1);
  await advanceTime();
  expect(screen.state.rows).toEqual(reported);
});

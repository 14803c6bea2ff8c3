import { expect, test } from 'vitest';

import {
  asked,
  below,
  command,
  desk,
  on,
  open,
  pass,
  testClock,
  testOpenings,
  testTexts,
  withReports,
} from '../../../testing/clock';
import { AlarmList } from './AlarmList';

testClock();

const alarms = withReports(() => open(AlarmList, below()), { alarmlist: [null, ['a"b', 7, 5, 0, 2, 1, 0]] });

testOpenings([['alarms', () => open(AlarmList, below()), ['+PROWT 1', ...asked('alarmlist')]]]);

testTexts([
  [
    'an alarm switched',
    on(alarms, screen => screen.change(1, { enabled: 1 })),
    command('alarmset', '["a\\"b",7,5,0,1,1,0],"index":1'),
  ],
]);

test('an alarm whose switching never left reads as before', async () => {
  const screen = alarms();
  const reported = screen.state.rows;
  Object.assign(desk.broker, { up: false, reachable: false });
  screen.change(1, { enabled: 1 });
  expect(screen.state.rows[1]?.enabled).toBe(1);
  await pass();
  expect(screen.state.rows).toEqual(reported);
});

import {
  asked,
  below,
  command,
  on,
  open,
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
    on(alarms, screen => screen.switch(1, true)),
    command('alarmset', '["a\\"b",7,5,0,1,1,0],"index":1'),
  ],
]);

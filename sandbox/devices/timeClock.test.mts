// @vitest-environment node
import { expect, test } from 'vitest';

import { setUpDeviceTests } from './setUpDeviceTests.mts';

const simulation = setUpDeviceTests();

test('settings in quotes are reported as numbers, and invalid values are ignored', () => {
  const clock = simulation.findDevice('Kitchen clock');
  // Each value is JSON source that goes into the message as it stands, so '"5.5"' arrives as a
  // string and '3' as a number.
  const settings = { UTC: '"5.5"', Format: '"12"', BL: '"9"', LIMIT: '3', 'A-BL': '[0,"7",0,8,22,0,1]' };
  for (const [method, param] of Object.entries(settings))
    simulation.send(clock, 'TimeSet', `{"method":"${method}","param":${param},"time":1}`);
  // Only the last report counts, after all five messages. `BL` is expected as 5, not the 9 that
  // was sent.
  expect(simulation.getReports(clock, 'TimeReturn').at(-1)).toEqual({
    UTC: 5.5,
    Format: 12,
    SLEEP: 0,
    BL: 5,
    'A-BL': [1, 7, 0, 8, 22, 0, 1],
    LIMIT: 3,
  });
});

test('an alarm replaces the one with the same number, and the clock does not reply to invalid alarms or unknown numbers', () => {
  const clock = simulation.findDevice('Kitchen clock');
  simulation.send(clock, 'Alarm', '{method: "find",MAC:"<mac>"}');
  // Only the first should get a reply: the others have an unknown number, a fractional time and
  // NaN.
  for (const alarm of ['[2,1534864175,3,0]', '[9,1534864175,3,1]', '[1,1534864175.5,3,1]', '[1,NaN,3,1]'])
    simulation.send(clock, 'Alarm', `{"method":"add","alarm":${alarm}}`);
  const [found, ...added] = simulation.getReports(clock, 'ReturnAlarm');
  const [first, , third] = found!['alarm'] as unknown as number[][];
  expect(found).toMatchObject({ method: 'find' });
  // A single element in `added` shows that the three bad alarms got no reply.
  expect(added).toEqual([{ method: 'add', alarm: [first, [2, 1534864175, 3, 0], third] }]);
});

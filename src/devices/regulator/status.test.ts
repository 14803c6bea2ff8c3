import { expect, test } from 'vitest';

import { channelReport, type Changes, deviceReport, values } from '../../testing/regulator';
import { parseChannel, parseRegulatorStatus } from './status';

const { shutdown: _shutdown, all: _all, ai: _ai, lop: _lop, ...plain } = values;
const distinct = { output: 11, mode: 12, power: 13, direction: 14, delayOn: 15, fault: 16, work: 17, inching: 18 };
test.each<[Changes, object]>([
  [distinct, { ...plain, ...distinct, reading: '21.25', program: undefined, loop: undefined }],
  [
    { mode: '2', first: '25.0', reading: '-0.50', unit: '%' },
    { mode: 2, first: 25, reading: '-0.50', unit: '%' },
  ],
  [
    { reading: 'NaN', first: 'x', unit: [], mode: null, ai: 'x', lop: {} },
    { reading: undefined, first: NaN, unit: undefined, mode: NaN, program: undefined, loop: undefined },
  ],
  [
    { ai: [0, 'Germination, step 2', '125', 3, 20, 30.5, 1, 0, '4'], lop: ['ON', 60] },
    {
      program: { name: 'Germination, step 2', cycles: '3', start: '20', stop: '30.5', isPaused: true, isWaiting: true },
      programSeconds: 125,
      loop: { name: 'ON', cycles: '--' },
      loopSeconds: 60,
    },
  ],
])('both readers take %j', (changes, record) => {
  expect(parseRegulatorStatus(deviceReport(changes))).toMatchObject(record);
  expect(parseChannel(channelReport(changes)).status).toMatchObject(record);
});

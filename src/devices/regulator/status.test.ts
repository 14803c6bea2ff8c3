import { expect, test } from 'vitest';

import { createChannelReport, type Changes, createDeviceReport, defaultState } from '../../testing/regulator';
import { parseChannel, parseRegulatorStatus } from './status';

const { shutdown: _shutdown, all: _all, ai: _ai, lop: _lop, ...plain } = defaultState;
const distinct = { output: 11, mode: 12, power: 13, direction: 14, delayOn: 15, fault: 16, workState: 17, inching: 18 };
test.each<[Changes, object]>([
  [distinct, { ...plain, ...distinct, reading: '21.25', program: undefined, loop: undefined }],
  [
    { mode: '2', firstThreshold: '25.0', reading: '-0.50', unit: '%' },
    { mode: 2, firstThreshold: 25, reading: '-0.50', unit: '%' },
  ],
  [
    { reading: 'NaN', firstThreshold: 'x', unit: [], mode: null, ai: 'x', lop: {} },
    { reading: undefined, firstThreshold: NaN, unit: undefined, mode: NaN, program: undefined, loop: undefined },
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
])('parses %j in the reports of a regulator and of a channel', (changes, record) => {
  expect(parseRegulatorStatus(createDeviceReport(changes))).toMatchObject(record);
  expect(parseChannel(createChannelReport(changes)).status).toMatchObject(record);
});

// @vitest-environment node
import { expect, test } from 'vitest';

import { setUpDeviceTests } from '../setUpDeviceTests.mts';

const simulation = setUpDeviceTests();
const { findDevice, send, getReports } = simulation;

test.each([
  ['客厅地暖', 'APPWT', 'PROWT', 'find', 'alilog', undefined, 'param', 16, 5],
  ['鲜切花冷库', 'APPWT', 'PROWT', 'setting', 'alilog', 'setting', 'param', 3, 5],
  ['电镀电源', 'wifimodulewrite', 'wifimodulereturn', 'rd', 'alilog', undefined, 'ali', 0, 5],
  ['Mains meter', 'wifimodulewrite', 'wifimodulereturn', 'rd', 'alilog', undefined, 'ali', 0, 5],
  ['Propagator', 'APPWT', 'PROWT', 'ralilog', 'walilog', 'alilog', 'param', 0, 60],
  ['Rack supply 3', 'APPWT', 'PROWT', 'ralilog', 'walilog', 'alilog', 'param', 0, 60],
])(
  '%s reports its upload frequency, and accepts only valid ones',
  (name, commandTopic, reportTopic, query, command, method, field, position, maxMinutes) => {
    const getFrequencyAfter = (text: string) => {
      // Without older reports, the search below can't mistake an earlier frequency for the reply
      // to this command.
      simulation.published = [];
      send(findDevice(name), commandTopic, text);
      // A status report can follow the frequency under the same topic name, so the last report
      // with the expected method is taken, not simply the last one.
      const list: number[] = getReports(findDevice(name), reportTopic).findLast(report => report['method'] === method)![
        field
      ]!;
      return list.slice(position, position + 2).join();
    };
    // Only the first and last pairs are valid. The others exceed the maximum, are zero or have an
    // unknown unit, so each of them must still report "45,0".
    const pairs = ['45,0', `${maxMinutes + 1},1`, '0,0', '3,2', `${maxMinutes},1`];
    expect(getFrequencyAfter(`{"method":"${query}"}`)).toBe('5,1');
    expect(pairs.map(pair => getFrequencyAfter(`{"method":"${command}","param":[${pair}]}`))).toEqual([
      ...Array(4).fill('45,0'),
      `${maxMinutes},1`,
    ]);
  },
);

// @vitest-environment node
import { expect, test } from 'vitest';

import { setUpDeviceTests } from '../setUpDeviceTests.mts';

const simulation = setUpDeviceTests();
const { find, send, reports } = simulation;

test.each([
  ['客厅地暖', 'APPWT', 'PROWT', 'find', 'alilog', undefined, 'param', 16, 5],
  ['鲜切花冷库', 'APPWT', 'PROWT', 'setting', 'alilog', 'setting', 'param', 3, 5],
  ['电镀电源', 'wifimodulewrite', 'wifimodulereturn', 'rd', 'alilog', undefined, 'ali', 0, 5],
  ['Mains meter', 'wifimodulewrite', 'wifimodulereturn', 'rd', 'alilog', undefined, 'ali', 0, 5],
  ['Propagator', 'APPWT', 'PROWT', 'ralilog', 'walilog', 'alilog', 'param', 0, 60],
  ['Rack supply 3', 'APPWT', 'PROWT', 'ralilog', 'walilog', 'alilog', 'param', 0, 60],
])('%s tells and takes its upload frequency', (name, asks, answers, read, set, method, field, position, most) => {
  const after = (text: string) => {
    simulation.published = [];
    send(find(name), asks, text);
    const list: number[] = reports(find(name), answers).findLast(report => report['method'] === method)![field]!;
    return list.slice(position, position + 2).join();
  };
  const pairs = ['45,0', `${most + 1},1`, '0,0', '3,2', `${most},1`];
  expect(after(`{"method":"${read}"}`)).toBe('5,1');
  expect(pairs.map(pair => after(`{"method":"${set}","param":[${pair}]}`))).toEqual([
    ...Array(4).fill('45,0'),
    `${most},1`,
  ]);
});

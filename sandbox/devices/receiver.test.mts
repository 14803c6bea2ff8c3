// @vitest-environment node
import { expect, test, vi } from 'vitest';

import { setUpDeviceTests } from './setUpDeviceTests.mts';

const simulation = setUpDeviceTests();
const door = () => simulation.find('Garage door');
const send = (method: string, param: unknown) =>
  simulation.send(door(), 'APPWT', `{"method":"${method}","param":${String(param)},"time":1.25}`);

test('it reports on change only: a key once, a learned key after five seconds', () => {
  send('fre', '315.50');
  send('send', 3);
  door().applyControl('press', 3);
  send('learn', 3);
  vi.advanceTimersByTime(60_000);
  door().applyControl('press', 3);
  expect(simulation.reports(door(), 'PROWT')).toEqual([
    { param: [0, 0, 315.5, 0, 1, 0] },
    { param: [0, 0, 315.5, 3, 1, 0] },
    { param: [0, 0, 315.5, 0, 1, 3] },
    { param: [0, 0, 315.5, 0, 5, 0] },
    { param: [0, 0, 315.5, 3, 5, 0] },
  ]);
});

test('nothing is learned when learning is left, or without a remote control', () => {
  const keys = () => {
    vi.advanceTimersByTime(60_000);
    return simulation.reports(door(), 'PROWT').at(-1)!.param.slice(4);
  };
  send('learn', 2);
  send('learn', 2);
  simulation.send(door(), 'APPWT', '{"method":"quitlearn","time":1.25}');
  expect(keys()).toEqual([1, 0]);
  door().applyControl('remoteAtHand', false);
  send('learn', 2);
  expect(keys()).toEqual([1, 2]);
});

test('its upgrade tells progress, and a `param` only at the end', () => {
  const url = door().record.guJianDownLoadUrl;
  simulation.send(door(), 'ServerProducerToClient', `{"method":"update","MAC":"<mac>","param":"${url}"}`);
  vi.advanceTimersByTime(7000);
  const told = simulation.reports(door(), 'ClientProducerToServer');
  expect(told[0]).toEqual({ method: 'update', code: 2, percent: 0, err: 0 });
  expect(told.filter(report => 'param' in report)).toEqual([told.at(-1)]);
  expect(told.at(-1)).toEqual({ method: 'update', param: 2 });
});

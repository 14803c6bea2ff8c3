// @vitest-environment node
import { expect, test, vi } from 'vitest';

import { setUpDeviceTests } from './setUpDeviceTests.mts';

const simulation = setUpDeviceTests();
const findDoor = () => simulation.findDevice('Garage door');
const send = (method: string, param: unknown) =>
  simulation.send(findDoor(), 'APPWT', `{"method":"${method}","param":${String(param)},"time":1.25}`);

test('the receiver only reports changes: an executed key once, and a learned key after five seconds', () => {
  send('fre', '315.50');
  send('send', 3);
  findDoor().applyControl('press', 3);
  send('learn', 3);
  vi.advanceTimersByTime(60_000);
  findDoor().applyControl('press', 3);
  expect(simulation.getReports(findDoor(), 'PROWT')).toEqual([
    { param: [0, 0, 315.5, 0, 1, 0] },
    { param: [0, 0, 315.5, 3, 1, 0] },
    { param: [0, 0, 315.5, 0, 1, 3] },
    { param: [0, 0, 315.5, 0, 5, 0] },
    { param: [0, 0, 315.5, 3, 5, 0] },
  ]);
});

test('the receiver learns nothing if learning is cancelled, or without a remote control', () => {
  const getKeysAfterLearning = () => {
    vi.advanceTimersByTime(60_000);
    return simulation.getReports(findDoor(), 'PROWT').at(-1)!.param.slice(4);
  };
  send('learn', 2);
  send('learn', 2);
  simulation.send(findDoor(), 'APPWT', '{"method":"quitlearn","time":1.25}');
  expect(getKeysAfterLearning()).toEqual([1, 0]);
  findDoor().applyControl('remoteAtHand', false);
  send('learn', 2);
  expect(getKeysAfterLearning()).toEqual([1, 2]);
});

test('an upgrade reports its progress, and a `param` only at the end', () => {
  const url = findDoor().record.guJianDownLoadUrl;
  simulation.send(findDoor(), 'ServerProducerToClient', `{"method":"update","MAC":"<mac>","param":"${url}"}`);
  vi.advanceTimersByTime(7000);
  const reports = simulation.getReports(findDoor(), 'ClientProducerToServer');
  expect(reports[0]).toEqual({ method: 'update', code: 2, percent: 0, err: 0 });
  expect(reports.filter(report => 'param' in report)).toEqual([reports.at(-1)]);
  expect(reports.at(-1)).toEqual({ method: 'update', param: 2 });
});

import { expect, test, vi } from 'vitest';

import { BleModuleDianYuan } from '../../../shell/links/BleModule';
import { transports } from '../../../shell/links/LanLink';
import { discardBrokerCalls } from '../../../testing/mocks';
import {
  commandText,
  mac,
  mocks,
  openProgramScreen,
  programCounts,
  queryText,
  sendReply,
  sendReport,
  takeProgramCalls,
  subscribeCall,
  setUpProgramTests,
} from '../../../testing/programs';
import { mockConnectedRadio } from '../../../testing/supply';
import { advanceTime, flushPromises } from '../../../testing/time';
import { AIScreen } from './AIScreen';
import { regulatorFamily, supplyFamily } from '../deviceFamily';

setUpProgramTests();

test('the home screen notices that the device is offline, and queries the running program when it is back', () => {
  const home = openProgramScreen(AIScreen, regulatorFamily);
  const reportOnline = (isOnLine: boolean) =>
    mocks.broker.deliver(`returnisonline${mac.split('_')[0]!}`, JSON.stringify({ isOnLine }));
  sendReply('rAiTotal', ...programCounts(6));
  sendReply('AiStatus', 2, 'Night', 0, 5, 1);
  reportOnline(false);
  vi.advanceTimersByTime(999);
  expect([home.isOnline, home.state.running?.name]).toEqual([true, 'Night']);
  vi.advanceTimersByTime(1);
  expect([home.isOnline, home.state.running]).toEqual([false, undefined]);
  discardBrokerCalls();
  vi.advanceTimersByTime(60_000);
  expect(takeProgramCalls()).toEqual([]);
  reportOnline(true);
  expect([home.isOnline, takeProgramCalls()]).toEqual([
    true,
    [subscribeCall, queryText('rAiTotal'), queryText('AiStatus')],
  ]);
});

test('the home screen queries the running program again if the device was also disconnected from Bluetooth', async () => {
  const radio = mockConnectedRadio();
  const home = openProgramScreen(AIScreen, supplyFamily, { connType: transports.bluetooth, isOnlineAtBroker: false });
  await flushPromises();
  sendReply('AiStatus', 2, 'Burn-in', 0, 5, 0);
  radio.disconnect('id');
  vi.advanceTimersByTime(2999);
  expect([home.isOnline, home.state.running?.name]).toEqual([true, 'Burn-in']);
  vi.advanceTimersByTime(1);
  expect([home.isOnline, home.state.running]).toEqual([false, undefined]);
  // The screen below reconnects and subscribes.
  radio.links.add('id');
  BleModuleDianYuan.monitorMessages(() => {});
  await flushPromises();
  radio.sendNotification('id', '{"method":"pw_return","param":[]}');
  radio.writes.length = 0;
  await advanceTime(10_000);
  expect([home.isOnline, radio.writes.join()]).toEqual([true, expect.stringMatching(/rAiTotal.*AiStatus/)]);
});

test('the home screen shows the entry counts and the running program, and can pause and stop it', () => {
  const home = openProgramScreen(AIScreen, regulatorFamily);
  expect(takeProgramCalls()).toEqual([subscribeCall, queryText('rAiTotal'), queryText('AiStatus')]);
  expect(home.state.counts).toBeUndefined();
  sendReply('rAiTotal', ...programCounts(6));
  // The second query was lost. Without its reply, a running program and its buttons would stay hidden.
  vi.advanceTimersByTime(10_000);
  expect(takeProgramCalls().join()).toMatch(/rAiTotal.*AiStatus/);
  sendReply('rAiTotal', ['3', '10'], 'none');
  expect(Object.values(home.state.counts!).map(({ current }) => current)).toEqual([3, 2, 0, 6]);
  sendReply('AiStatus', 2, 'A name of some length', 0, 5, 1);
  sendReport({ method: 'AiStatus', param: 0 });
  expect(home.state.running).toEqual({ status: 2, name: 'A name of some length', loopsLeft: '5', paused: true });
  home.setPaused(false);
  home.setPaused(true);
  home.stopProgram();
  expect(takeProgramCalls()).toEqual([
    commandText('AiPause', [0]),
    commandText('AiPause', [1]),
    commandText('AiStop', [1]),
  ]);
  sendReply('AiStatus', 0, 'Over', 0, 0, 0);
  expect(home.state.running).toBeNull();
  vi.advanceTimersByTime(60_000);
  expect(takeProgramCalls()).toEqual([]);
});

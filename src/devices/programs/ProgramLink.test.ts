import { expect, test, vi } from 'vitest';

import { mqttInit } from '../../shell/links/mqtt';
import {
  command,
  mocks,
  openList,
  openProgramScreen,
  query,
  samples,
  takeProgramCalls,
  subscribeCall,
  setUpProgramTests,
  timer,
} from '../../testing/programs';
import { mockConnectedRadio, withoutTime } from '../../testing/supply';
import { ActionTable, tables } from './actions/ActionTable';
import { AIScreen, tiles } from './home/AIScreen';
import { kinds } from './kinds/kinds';
import { ProgramList } from './list/ProgramList';
import { power } from './deviceFamily';

setUpProgramTests();

test('after an outage all screens read their device, also one opened meanwhile; a switch that was dropped has not moved', async () => {
  const list = openList('timers', [timer(1)]);
  openProgramScreen(AIScreen, power);
  takeProgramCalls();
  Object.assign(mocks.broker, { isUp: false, isReachable: false });
  list.toggle(list.list[0]!);
  openProgramScreen(AIScreen, power);
  openProgramScreen(ProgramList, kinds.thermostatSequences);
  openProgramScreen(ActionTable, tables.thermostat);
  await vi.advanceTimersByTimeAsync(1000);
  mocks.broker.isReachable = true;
  mqttInit();
  await vi.advanceTimersByTimeAsync(0);
  // prettier-ignore
  expect(takeProgramCalls()).toEqual([
    subscribeCall, query('rTimeList', [4]),
    subscribeCall, command('rAiTotal'), command('AiStatus'),
    subscribeCall, command('rAiTotal'), command('AiStatus'),
    subscribeCall, query('rAiList', [0]), query('rAiTotal'),
    query('rAiList', [3]), subscribeCall,
  ]);
  expect(list.list[0]!.status).toBe(1);
});

test("over Bluetooth a supply's home asks twice, and a list hears its bare reply", async () => {
  const radio = mockConnectedRadio();
  const home = openProgramScreen(AIScreen, power, { connType: 2 });
  home.openList(tiles[2]!);
  const list = openProgramScreen(ProgramList, kinds.scans, home.navigation.openedRoutes[0]![1]);
  await vi.advanceTimersByTimeAsync(0);
  const asked = [command('rAiTotal'), command('AiStatus')];
  expect(radio.writes.map(([, text]) => `APPWT 1 ${withoutTime(text)}`)).toEqual([
    ...asked,
    ...asked,
    samples.scans.read,
  ]);
  expect(takeProgramCalls()).toEqual([subscribeCall, subscribeCall]);
  radio.sendNotification('id', JSON.stringify([[1, 1, ''], samples.scans.row]));
  expect(list.list).toHaveLength(1);
});

import { expect, test } from 'vitest';
import { transports } from '../../shell/links/LanLink';

import { mqttInit } from '../../shell/links/mqtt';
import { discardBrokerCalls } from '../../testing/mocks';
import {
  commandText,
  mocks,
  openProgramList,
  openProgramScreen,
  queryText,
  samples,
  takeProgramCalls,
  subscribeCall,
  setUpProgramTests,
  timerRow,
} from '../../testing/programs';
import { mockConnectedRadio, replaceTime } from '../../testing/supply';
import { advanceTime, flushPromises } from '../../testing/time';
import { ActionTable, tables } from './actions/ActionTable';
import { AIScreen, tiles } from './home/AIScreen';
import { kinds } from './kinds/kinds';
import { ProgramList } from './list/ProgramList';
import { supplyFamily } from './deviceFamily';

setUpProgramTests();

test('after a reconnect, all screens send their queries, and a switch whose command was lost is rolled back', async () => {
  const list = openProgramList('timers', [timerRow(1)]);
  openProgramScreen(AIScreen, supplyFamily);
  discardBrokerCalls();
  Object.assign(mocks.broker, { isConnected: false, isReachable: false });
  list.toggleProgram(list.programs[0]!);
  openProgramScreen(AIScreen, supplyFamily);
  openProgramScreen(ProgramList, kinds.regulatorSequences);
  openProgramScreen(ActionTable, tables.regulator);
  await advanceTime(1000);
  mocks.broker.isReachable = true;
  mqttInit();
  await flushPromises();
  // prettier-ignore
  expect(takeProgramCalls()).toEqual([
    subscribeCall, queryText('rTimeList', [4]),
    subscribeCall, commandText('rAiTotal'), commandText('AiStatus'),
    subscribeCall, commandText('rAiTotal'), commandText('AiStatus'),
    subscribeCall, queryText('rAiList', [0]), queryText('rAiTotal'),
    queryText('rAiList', [3]), subscribeCall,
  ]);
  expect(list.programs[0]!.status).toBe(1);
});

test('over Bluetooth, the home screen of a supply sends its queries twice, and a program list accepts a list as the reply', async () => {
  const radio = mockConnectedRadio();
  const home = openProgramScreen(AIScreen, supplyFamily, { connType: transports.bluetooth });
  home.openList(tiles[2]!);
  const list = openProgramScreen(ProgramList, kinds.scans, home.navigation.openedRoutes[0]![1]);
  await flushPromises();
  const queries = [commandText('rAiTotal'), commandText('AiStatus')];
  expect(radio.writes.map(([, text]) => `APPWT 1 ${replaceTime(text)}`)).toEqual([
    ...queries,
    ...queries,
    samples.scans.read,
  ]);
  expect(takeProgramCalls()).toEqual([subscribeCall, subscribeCall]);
  radio.sendNotification('id', JSON.stringify([[1, 1, ''], samples.scans.row]));
  expect(list.programs).toHaveLength(1);
});

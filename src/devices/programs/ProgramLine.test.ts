import { expect, test, vi } from 'vitest';

import { mqttInit } from '../../shell/links/mqtt';
import {
  command,
  desk,
  listOf,
  open,
  query,
  samples,
  steps,
  subscribed,
  testPrograms,
  timer,
} from '../../testing/programs';
import { linkedRadio, timeless } from '../../testing/supply';
import { ActionTable, tables } from './actions/ActionTable';
import { AIScreen, tiles } from './home/AIScreen';
import { kinds } from './kinds/kinds';
import { ProgramList } from './list/ProgramList';
import { power } from './sides';

testPrograms();

test('after an outage all screens read their device, also one opened meanwhile; a switch that was dropped has not moved', async () => {
  const list = listOf('timers', [timer(1)]);
  open(AIScreen, power);
  steps();
  Object.assign(desk.broker, { up: false, reachable: false });
  list.toggle(list.list[0]!);
  open(AIScreen, power);
  open(ProgramList, kinds.thermostatSequences);
  open(ActionTable, tables.thermostat);
  await vi.advanceTimersByTimeAsync(1000);
  desk.broker.reachable = true;
  mqttInit();
  await vi.advanceTimersByTimeAsync(0);
  // prettier-ignore
  expect(steps()).toEqual([
    subscribed, query('rTimeList', [4]),
    subscribed, command('rAiTotal'), command('AiStatus'),
    subscribed, command('rAiTotal'), command('AiStatus'),
    subscribed, query('rAiList', [0]), query('rAiTotal'),
    query('rAiList', [3]), subscribed,
  ]);
  expect(list.list[0]!.status).toBe(1);
});

test("over Bluetooth a supply's home asks twice, and a list hears its bare reply", async () => {
  const radio = linkedRadio();
  const home = open(AIScreen, power, { connType: 2 });
  home.openList(tiles[2]!);
  const list = open(ProgramList, kinds.scans, home.place.opened[0]![1]);
  await vi.advanceTimersByTimeAsync(0);
  const asked = [command('rAiTotal'), command('AiStatus')];
  expect(radio.written.map(([, text]) => `APPWT 1 ${timeless(text)}`)).toEqual([
    ...asked,
    ...asked,
    samples.scans.read,
  ]);
  expect(steps()).toEqual([subscribed, subscribed]);
  radio.say('id', JSON.stringify([[1, 1, ''], samples.scans.row]));
  expect(list.list).toHaveLength(1);
});

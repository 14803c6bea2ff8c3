import { expect, test, vi } from 'vitest';

import { command, open, pairs, query, reply, say, steps, subscribed, testPrograms } from '../../../testing/programs';
import { AIScreen } from './AIScreen';
import { thermostat } from '../sides';

testPrograms();

test('the home follows counts and state, and pauses and stops', () => {
  const home = open(AIScreen, thermostat);
  expect(steps()).toEqual([subscribed, query('rAiTotal'), query('AiStatus')]);
  expect(home.state.counts).toBeUndefined();
  reply('rAiTotal', ...pairs(6));
  // It has missed the other question, and a program that runs would be hidden with its buttons.
  vi.advanceTimersByTime(10_000);
  expect(steps().join()).toMatch(/rAiTotal.*AiStatus/);
  reply('rAiTotal', ['3', '10'], 'none');
  expect(Object.values(home.state.counts!).map(({ current }) => current)).toEqual([3, 2, 0, 6]);
  reply('AiStatus', 2, 'A name of some length', 0, 5, 1);
  say({ method: 'AiStatus', param: 0 });
  expect(home.state.running).toEqual({ status: 2, name: 'A name of some length', loopsLeft: '5', paused: true });
  home.pause(false);
  home.pause(true);
  home.stop();
  expect(steps()).toEqual([command('AiPause', [0]), command('AiPause', [1]), command('AiStop', [1])]);
  reply('AiStatus', 0, 'Over', 0, 0, 0);
  expect(home.state.running).toBeNull();
  vi.advanceTimersByTime(60_000);
  expect(steps()).toEqual([]);
});

import { expect, test, vi } from 'vitest';

import {
  command,
  openProgramScreen,
  programCounts,
  query,
  sendReply,
  sendReport,
  takeProgramCalls,
  subscribeCall,
  setUpProgramTests,
} from '../../../testing/programs';
import { AIScreen } from './AIScreen';
import { thermostat } from '../deviceFamily';

setUpProgramTests();

test('the home follows counts and state, and pauses and stops', () => {
  const home = openProgramScreen(AIScreen, thermostat);
  expect(takeProgramCalls()).toEqual([subscribeCall, query('rAiTotal'), query('AiStatus')]);
  expect(home.state.counts).toBeUndefined();
  sendReply('rAiTotal', ...programCounts(6));
  // It has missed the other question, and a program that runs would be hidden with its buttons.
  vi.advanceTimersByTime(10_000);
  expect(takeProgramCalls().join()).toMatch(/rAiTotal.*AiStatus/);
  sendReply('rAiTotal', ['3', '10'], 'none');
  expect(Object.values(home.state.counts!).map(({ current }) => current)).toEqual([3, 2, 0, 6]);
  sendReply('AiStatus', 2, 'A name of some length', 0, 5, 1);
  sendReport({ method: 'AiStatus', param: 0 });
  expect(home.state.running).toEqual({ status: 2, name: 'A name of some length', loopsLeft: '5', paused: true });
  home.pause(false);
  home.pause(true);
  home.stop();
  expect(takeProgramCalls()).toEqual([command('AiPause', [0]), command('AiPause', [1]), command('AiStop', [1])]);
  sendReply('AiStatus', 0, 'Over', 0, 0, 0);
  expect(home.state.running).toBeNull();
  vi.advanceTimersByTime(60_000);
  expect(takeProgramCalls()).toEqual([]);
});

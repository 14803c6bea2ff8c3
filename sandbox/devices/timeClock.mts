/** The clock that only tells the time. */
import type { Family } from './device.mts';
import { plain } from './state.mts';

export const timeClock = (): Family => device => {
  const state: Record<string, unknown> = {
    UTC: 8,
    Format: 24,
    SLEEP: 0,
    BL: 5,
    'A-BL': [1, 7, 0, 8, 22, 0, 1],
    LIMIT: 0,
  };
  const status = () => device.say('TimeReturn', state);
  const set = Object.keys(state).map(method => [
    method,
    ({ param }: Record<string, unknown>) => {
      state[method] = Array.isArray(param) ? param : plain(param);
      status();
    },
  ]);
  return {
    status,
    hears: {
      TimeSet: { find: status, ...Object.fromEntries(set) },
      Alarm: { close: () => device.say('ReturnAlarm', { method: 'close', status: 1 }) },
    },
  };
};

/** Programs that some simulated devices have from the beginning. */
import { ACTIONS, INTERVALS, LOOPS, SCANS, SEQUENCES, TIMERS, type StoredProgram } from './kinds.mts';
import type { StoredPrograms } from './store.mts';

/** Weekdays as bits. Bit 0 is Sunday. */
const [ONCE, WORKDAYS, WEEKEND, DAILY] = [0, 62, 65, 127];

/**
 * Returns a function that adds hours to `now` and rounds down to the full hour. Times are in Unix seconds. All programs
 * start hours later, so that none starts during a test.
 */
const createFullHourCalculator = (now: number) => (hours: number) => (Math.floor(now / 3600) + hours) * 3600;

/** For power supplies. Voltages are in hundredths of a volt, currents in mA. */
export function createBenchPrograms(now: number): StoredProgram[] {
  const getTimeInHours = createFullHourCalculator(now);
  return [
    [1, ACTIONS, 330, 1000, 20],
    [2, ACTIONS, 500, 1500, 30],
    [3, ACTIONS, 900, 1500, 30],
    [4, ACTIONS, 1200, 2000, 60],
    [1, SEQUENCES, 1, WORKDAYS, 'Burn-in', getTimeInHours(9), 500, 20, 1, 4],
    [2, SEQUENCES, 0, ONCE, '上电冲击', getTimeInHours(7), 3, 5, 3, 4],
    [1, SCANS, 1, WEEKEND, 'LED curve', getTimeInHours(11), 2, 20, 0, 200, 1200, 50, 5, 1500],
    [1, INTERVALS, 0, DAILY, getTimeInHours(12), getTimeInHours(14), 1, 1380, 2000],
  ];
}

/** For regulators that keep a temperature or humidity near `targetValue`. */
export const createGrowingPrograms =
  (targetValue: number) =>
  (now: number): StoredProgram[] => {
    const getTimeInHours = createFullHourCalculator(now);
    const segments = [
      [600, 0.5, 3600],
      [900, -1, 2700],
    ];
    return [
      [1, ACTIONS, targetValue - 1, targetValue + 1, 1800],
      [2, ACTIONS, targetValue + 1.5, targetValue + 3, 3600],
      [3, ACTIONS, targetValue - 3, targetValue - 1.5, 2700],
      [1, SEQUENCES, 0, DAILY, 'Day and night', getTimeInHours(9), 30, 300, 1, 3],
      [2, SEQUENCES, 1, WEEKEND, '催芽', getTimeInHours(7), 2, 60, 2, 2],
      [1, SCANS, 0, ONCE, 'Slow rise', getTimeInHours(10), 2, 600, 0, targetValue, 1.5, targetValue + 10, 1, segments],
      [1, INTERVALS, 0, WORKDAYS, getTimeInHours(12), getTimeInHours(16), 1, targetValue - 2, targetValue + 2],
      [1, TIMERS, 1, WORKDAYS, getTimeInHours(8), 1],
      [2, TIMERS, 1, WORKDAYS, getTimeInHours(13), 0],
      [1, LOOPS, 0, ONCE, 'Airing', getTimeInHours(11), 200, 1, 120, 0, 300],
    ];
  };

export const runningSequence: StoredPrograms = { records: createGrowingPrograms(23), running: [SEQUENCES, 1] };
export const runningLoop: StoredPrograms = { records: createGrowingPrograms(23), running: [LOOPS, 1] };

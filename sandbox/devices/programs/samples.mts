/** The programs that seeded devices hold from the start. */
import { LOOPS, SEQUENCES, type Stored } from './kinds.mts';
import type { Programs } from './store.mts';

const [ONCE, WORKDAYS, WEEKEND, DAILY] = [0, 62, 65, 127];

/** Full hours that lie well ahead, so that none of these starts by itself while somebody looks at something else. */
const inHours = (now: number) => (hours: number) => (Math.floor(now / 3600) + hours) * 3600;

/** Currents are in thousandths of an ampere. */
export function benchPrograms(now: number): Stored[] {
  const at = inHours(now);
  return [
    [1, 3, 330, 1000, 20],
    [2, 3, 500, 1500, 30],
    [3, 3, 900, 1500, 30],
    [4, 3, 1200, 2000, 60],
    [1, 0, 1, WORKDAYS, 'Burn-in', at(9), 500, 20, 1, 4],
    [2, 0, 0, ONCE, '上电冲击', at(7), 3, 5, 3, 4],
    [1, 1, 1, WEEKEND, 'LED curve', at(11), 2, 20, 0, 200, 1200, 50, 5, 1500],
    [1, 2, 0, DAILY, at(12), at(14), 1, 1380, 2000],
  ];
}

/** For a value that is held near `around`, in whatever unit. */
export const growingPrograms =
  (around: number) =>
  (now: number): Stored[] => {
    const at = inHours(now);
    const segments = [
      [600, 0.5, 3600],
      [900, -1, 2700],
    ];
    return [
      [1, 3, around - 1, around + 1, 1800],
      [2, 3, around + 1.5, around + 3, 3600],
      [3, 3, around - 3, around - 1.5, 2700],
      [1, 0, 0, DAILY, 'Day and night', at(9), 30, 300, 1, 3],
      [2, 0, 1, WEEKEND, '催芽', at(7), 2, 60, 2, 2],
      [1, 1, 0, ONCE, 'Slow rise', at(10), 2, 600, 0, around, 1.5, around + 10, 1, segments],
      [1, 2, 0, WORKDAYS, at(12), at(16), 1, around - 2, around + 2],
      [1, 4, 1, WORKDAYS, at(8), 1],
      [2, 4, 1, WORKDAYS, at(13), 0],
      [1, 5, 0, ONCE, 'Airing', at(11), 200, 1, 120, 0, 300],
    ];
  };

export const runningSequence: Programs = { records: growingPrograms(23), running: [SEQUENCES, 1] };
export const runningLoop: Programs = { records: growingPrograms(23), running: [LOOPS, 1] };

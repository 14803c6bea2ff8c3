/** The result of a benchmark, and functions to measure it. */

export interface Measurement {
  label: string;
  value: number;
  /** Printed after the numbers. */
  unit: string;
  target: number;
  /** Whether `value` must be at least `target`. By default, it must be at most `target`. */
  isMinimum?: boolean;
  note?: string;
}

export const median = (values: number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1] ?? NaN;

/**
 * Measures how long one call of each function takes, in ms. The functions take turns, so that a busy machine slows down
 * all of them. `ms` is the time for each function in each round.
 */
export function measureCalls(functions: Record<string, () => unknown>, rounds = 15, ms = 40): Record<string, number> {
  const times = new Map(Object.keys(functions).map((name): [string, number[]] => [name, []]));
  for (let round = -2; round < rounds; round++)
    for (const [name, run] of Object.entries(functions)) {
      let calls = 0;
      const start = performance.now();
      while (performance.now() - start < ms) {
        run();
        calls++;
      }
      const averageTime = (performance.now() - start) / calls;
      // The first two rounds don't count, because the JavaScript engine is still compiling the code.
      if (round >= 0) times.get(name)!.push(averageTime);
    }
  return Object.fromEntries([...times].map(([name, values]) => [name, median(values)]));
}

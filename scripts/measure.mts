/** What the benchmarks share. */
export interface Measure {
  label: string;
  value: number;
  /** Written behind the numbers. */
  unit: string;
  target: number;
  /** The aim is a lower bound. */
  isMinimum?: boolean;
  note?: string;
}

export const median = (values: number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1] ?? NaN;

/** ms of one call, each of `acts` measured in turn so that none has the machine for itself. */
export function measureCalls(functions: Record<string, () => unknown>, rounds = 15, ms = 40): Record<string, number> {
  const times: Record<string, number[]> = {};
  for (let round = -2; round < rounds; round++)
    for (const [name, run] of Object.entries(functions)) {
      let calls = 0;
      const start = performance.now();
      while (performance.now() - start < ms) {
        run();
        calls++;
      }
      // The first rounds only warm the engine up.
      if (round >= 0) (times[name] ??= []).push((performance.now() - start) / calls);
    }
  return Object.fromEntries(Object.entries(times).map(([name, values]) => [name, median(values)]));
}

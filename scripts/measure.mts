/** What the benchmarks share. */
export interface Measure {
  what: string;
  value: number;
  /** Written behind the numbers. */
  unit: string;
  aim: number;
  /** The aim is a lower bound. */
  atLeast?: boolean;
  note?: string;
}

export const median = (values: number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1] ?? NaN;

/** ms of one call, each of `acts` measured in turn so that none has the machine for itself. */
export function compare(acts: Record<string, () => unknown>, rounds = 15, ms = 40): Record<string, number> {
  const times: Record<string, number[]> = {};
  for (let round = -2; round < rounds; round++)
    for (const [name, act] of Object.entries(acts)) {
      let calls = 0;
      const start = performance.now();
      while (performance.now() - start < ms) {
        act();
        calls++;
      }
      // The first rounds only warm the engine up.
      if (round >= 0) (times[name] ??= []).push((performance.now() - start) / calls);
    }
  return Object.fromEntries(Object.entries(times).map(([name, all]) => [name, median(all)]));
}

/** Parses the lists in a clock's reports. */
import { asOptionalNumber } from '../../shell/backEnd/records';
import { itemAt } from '../kit/readings/readings';

export const asOptionalList = (value: unknown): unknown[] | undefined => (Array.isArray(value) ? value : undefined);

export const numberAt = (list: unknown, position: number): number | undefined =>
  asOptionalNumber(itemAt(list, position));

/** Reads the numbers at the given positions of a list. Returns `undefined` if any of them is missing. */
export function parseNumberFields<Name extends string>(
  list: unknown,
  positions: Record<Name, number>,
): Record<Name, number> | undefined {
  const entries = Object.entries<number>(positions).map(
    ([name, position]) => [name, numberAt(list, position)] as const,
  );
  const isComplete = entries.every(([, number]) => number !== undefined);
  return isComplete ? (Object.fromEntries(entries) as Record<Name, number>) : undefined;
}

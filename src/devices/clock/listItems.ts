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
  const fields = {} as Record<Name, number>;
  for (const [name, position] of Object.entries<number>(positions)) {
    const number = numberAt(list, position);
    if (number === undefined) return undefined;
    fields[name as Name] = number;
  }
  return fields;
}

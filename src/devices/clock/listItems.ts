/** Reads the lists that a clock's reports are made of. */
import { asOptionalNumber } from '../../shell/backEnd/records';
import { itemAt } from '../kit/readings/readings';

export const asOptionalList = (value: unknown): unknown[] | undefined => (Array.isArray(value) ? value : undefined);

export const numberAt = (list: unknown, position: number): number | undefined =>
  asOptionalNumber(itemAt(list, position));

/** The numbers at these positions under their names; nothing unless all of them are there. */
export function numbersAt<Name extends string>(
  list: unknown,
  positions: Record<Name, number>,
): Record<Name, number> | undefined {
  const entries = Object.entries<number>(positions).map(
    ([name, position]) => [name, numberAt(list, position)] as const,
  );
  return entries.some(([, number]) => number === undefined)
    ? undefined
    : (Object.fromEntries(entries) as Record<Name, number>);
}

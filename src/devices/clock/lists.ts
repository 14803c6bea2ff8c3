/** Reads the lists that a clock's reports are made of. */
import { maybeNumber } from '../../shell/backEnd/records';
import { at } from '../kit/readings/readings';

export const listOf = (value: unknown): unknown[] | undefined => (Array.isArray(value) ? value : undefined);

export const numberAt = (list: unknown, position: number): number | undefined => maybeNumber(at(list, position));

/** The numbers at these positions under their names; nothing unless all of them are there. */
export function numbersAt<Name extends string>(
  list: unknown,
  positions: Record<Name, number>,
): Record<Name, number> | undefined {
  const read = Object.entries<number>(positions).map(([name, position]) => [name, numberAt(list, position)] as const);
  return read.some(([, number]) => number === undefined)
    ? undefined
    : (Object.fromEntries(read) as Record<Name, number>);
}

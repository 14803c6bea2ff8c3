/** What a device takes as the value of a command, and commands that write only what it takes. */
import type { Reaction } from '../device.mts';

export type Range = (value: number) => boolean;

export const between =
  (least: number, most: number): Range =>
  value =>
    value >= least && value <= most;

/** The codes from 0 to this one. */
export const upTo =
  (most: number): Range =>
  value =>
    Number.isInteger(value) && value >= 0 && value <= most;

/** Whole numbers, or those with no more than so many decimals. */
export const stepped =
  (least: number, most: number, decimals = 0): Range =>
  value =>
    between(least, most)(value) && Number(value.toFixed(decimals)) === value;

export const onOff = upTo(1);

export const busAddress: Range = value => value > 0 && upTo(247)(value);
export const baudRate: Range = value => [9600, 14400, 19200, 38400, 56000, 57600, 115200].includes(value);

/** For devices that take bare numbers only. */
export const fits = (value: unknown, range: Range): value is number => typeof value === 'number' && range(value);

export const allFit = (values: unknown, ranges: Range[]): values is number[] =>
  Array.isArray(values) && values.length === ranges.length && ranges.every((range, i) => fits(values[i], range));

export const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value));

/** The numbers of a value or a list, quoted or bare: one for each range, or none at all. */
export function taken<Ranges extends Range[]>(param: unknown, ...ranges: Ranges) {
  const values = [param].flat().map(value => (typeof value === 'string' && value.trim() ? Number(value) : value));
  return allFit(values, ranges) ? (values as { [N in keyof Ranges]: number }) : undefined;
}

export type Write = [place: number, ...ranges: Range[]];

/** Methods that write from their place on. A value that is refused is answered too, with what still holds. */
export const checkedWrites = (state: unknown[], table: Record<string, Write>, then: () => void, refused = then) =>
  Object.fromEntries(
    Object.entries(table).map(([method, [place, ...ranges]]): [string, Reaction] => [
      method,
      ({ param }) => {
        const values = taken(param, ...ranges);
        if (!values) return refused();
        state.splice(place, values.length, ...values);
        then();
      },
    ]),
  );

/** The same for a state with names, and for bare numbers. */
export const checkedFields = <Field extends string>(
  state: Record<NoInfer<Field>, number>,
  table: Record<string, [Field, Range]>,
  then: () => void,
) =>
  Object.fromEntries(
    Object.entries(table).map(([method, [field, range]]): [string, Reaction] => [
      method,
      ({ param }) => {
        if (fits(param, range)) state[field] = param;
        then();
      },
    ]),
  );

export const oneDecimal = (value: number) => Math.round(value * 10) / 10;

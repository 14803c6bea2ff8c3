/** What a device takes as the value of a command, and commands that write only what it takes. */
import type { CommandHandler } from '../device.mts';

export type Range = (value: number) => boolean;

export const between =
  (min: number, max: number): Range =>
  value =>
    value >= min && value <= max;

/** The codes from 0 to this one. */
export const upTo =
  (max: number): Range =>
  value =>
    Number.isInteger(value) && value >= 0 && value <= max;

/** Whole numbers, or those with no more than so many decimals. */
export const roundedBetween =
  (min: number, max: number, decimals = 0): Range =>
  value =>
    between(min, max)(value) && Number(value.toFixed(decimals)) === value;

export const onOff = upTo(1);

export const busAddress: Range = value => value > 0 && upTo(247)(value);
export const baudRate: Range = value => [9600, 14400, 19200, 38400, 56000, 57600, 115200].includes(value);

/** For devices that take bare numbers only. */
export const isNumberIn = (value: unknown, range: Range): value is number => typeof value === 'number' && range(value);

export const areNumbersIn = (values: unknown, ranges: Range[]): values is number[] =>
  Array.isArray(values) && values.length === ranges.length && ranges.every((range, i) => isNumberIn(values[i], range));

export const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value));

/** The numbers of a value or a list, quoted or bare: one for each range, or none at all. */
export function parseNumbers<Ranges extends Range[]>(param: unknown, ...ranges: Ranges) {
  const values = [param].flat().map(value => (typeof value === 'string' && value.trim() ? Number(value) : value));
  return areNumbersIn(values, ranges) ? (values as { [N in keyof Ranges]: number }) : undefined;
}

export type WriteRule = [position: number, ...ranges: Range[]];

/** Methods that write from their place on. A value that is refused is answered too, with what still holds. */
export const createWriteHandlers = (
  state: unknown[],
  rules: Record<string, WriteRule>,
  onWritten: () => void,
  onRefused = onWritten,
) =>
  Object.fromEntries(
    Object.entries(rules).map(([method, [position, ...ranges]]): [string, CommandHandler] => [
      method,
      ({ param }) => {
        const values = parseNumbers(param, ...ranges);
        if (!values) return onRefused();
        state.splice(position, values.length, ...values);
        onWritten();
      },
    ]),
  );

/** The same for a state with names, and for bare numbers. */
export const createFieldHandlers = <Field extends string>(
  state: Record<NoInfer<Field>, number>,
  rules: Record<string, [Field, Range]>,
  onAnswered: () => void,
) =>
  Object.fromEntries(
    Object.entries(rules).map(([method, [field, range]]): [string, CommandHandler] => [
      method,
      ({ param }) => {
        if (isNumberIn(param, range)) state[field] = param;
        onAnswered();
      },
    ]),
  );

export const roundToTenth = (value: number) => Math.round(value * 10) / 10;

/** Checks the values of commands, and creates command handlers that only store valid values. */
import type { CommandHandler } from '../device.mts';

/** Returns whether the device accepts this number. */
export type Range = (value: number) => boolean;

export const numberBetween =
  (min: number, max: number): Range =>
  value =>
    value >= min && value <= max;

/** Accepts the integers from 0 to `max`. */
export const integerUpTo =
  (max: number): Range =>
  value =>
    Number.isInteger(value) && value >= 0 && value <= max;

/** Accepts numbers from `min` to `max` that have at most `decimals` decimal places. */
export const roundedNumberBetween =
  (min: number, max: number, decimals = 0): Range =>
  value =>
    numberBetween(min, max)(value) && Number(value.toFixed(decimals)) === value;

/** Accepts 0 for off, and 1 for on. */
export const onOff = integerUpTo(1);

/** Accepts the addresses that a device can have on a bus: 1 to 247. */
export const busAddress: Range = value => value > 0 && integerUpTo(247)(value);
export const baudRate: Range = value => [9600, 14400, 19200, 38400, 56000, 57600, 115200].includes(value);

/** Returns whether the value is a number in the range. Unlike `parseNumbers`, doesn't accept numbers in quotes. */
export const isNumberIn = (value: unknown, range: Range): value is number => typeof value === 'number' && range(value);

/** Returns whether `values` is a list with one number for each range, in the same order. */
export const areNumbersIn = (values: unknown, ranges: Range[]): values is number[] =>
  Array.isArray(values) && values.length === ranges.length && ranges.every((range, i) => isNumberIn(values[i], range));

export const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value));

/** Returns the list that a command contains, or an empty list if the value isn't a list. */
export const toArray = (param: unknown) => (Array.isArray(param) ? (param as unknown[]) : []);

/**
 * Parses a number, or a list with one number for each range. Numbers may be in quotes. Returns a list, even for
 * a single number. Returns `undefined` if a number is missing or invalid.
 */
export function parseNumbers<Ranges extends Range[]>(param: unknown, ...ranges: Ranges) {
  const items: unknown[] = Array.isArray(param) ? param : [param];
  const values = items.map(item => {
    // `Number('')` would be 0, but an empty text isn't a number.
    const isNonEmptyText = typeof item === 'string' && item.trim() !== '';
    return isNonEmptyText ? Number(item) : item;
  });
  return areNumbersIn(values, ranges) ? (values as { [N in keyof Ranges]: number }) : undefined;
}

/**
 * Where a command writes its values, and which values are valid. `position` is the position of the first value in the
 * device's status array.
 */
export type WriteRule = [position: number, ...ranges: Range[]];

/**
 * Creates a command handler for each method in `rules`. The handler writes the command's values into the status array
 * and calls `onWritten`. If a value is invalid, the handler writes nothing and calls `onRejected`. Without
 * `onRejected`, the handler calls `onWritten` in both cases.
 */
export function createWriteHandlers(
  state: unknown[],
  rules: Record<string, WriteRule>,
  onWritten: () => void,
  onRejected = onWritten,
) {
  const handlers: Record<string, CommandHandler> = {};
  for (const [method, [position, ...ranges]] of Object.entries(rules))
    handlers[method] = ({ param }) => {
      const values = parseNumbers(param, ...ranges);
      if (!values) return onRejected();
      state.splice(position, values.length, ...values);
      onWritten();
    };
  return handlers;
}

/**
 * Creates a command handler for each method in `rules`. If the command's number is valid, the handler writes it into a
 * field of `state`. The handler always calls `onHandled` at the end.
 */
export function createFieldHandlers<Field extends string>(
  state: Record<NoInfer<Field>, number>,
  rules: Record<string, [Field, Range]>,
  onHandled: () => void,
) {
  const handlers: Record<string, CommandHandler> = {};
  for (const [method, [field, range]] of Object.entries(rules))
    handlers[method] = ({ param }) => {
      if (isNumberIn(param, range)) state[field] = param;
      onHandled();
    };
  return handlers;
}

export const roundToTenth = (value: number) => Math.round(value * 10) / 10;

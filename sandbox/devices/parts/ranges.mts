/** Checks for the values of commands, and handlers for commands that only write valid values. */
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

/** Accepts numbers that have at most this many decimals. */
export const roundedNumberBetween =
  (min: number, max: number, decimals = 0): Range =>
  value =>
    numberBetween(min, max)(value) && Number(value.toFixed(decimals)) === value;

export const onOff = integerUpTo(1);

export const busAddress: Range = value => value > 0 && integerUpTo(247)(value);
export const baudRate: Range = value => [9600, 14400, 19200, 38400, 56000, 57600, 115200].includes(value);

/** Numbers in quotes are invalid. */
export const isNumberIn = (value: unknown, range: Range): value is number => typeof value === 'number' && range(value);

export const areNumbersIn = (values: unknown, ranges: Range[]): values is number[] =>
  Array.isArray(values) && values.length === ranges.length && ranges.every((range, i) => isNumberIn(values[i], range));

export const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value));

/**
 * Parses a value, or a list with as many values as there are ranges. Numbers may be in quotes. Returns `undefined` if
 * any value is missing or invalid.
 */
export function parseNumbers<Ranges extends Range[]>(param: unknown, ...ranges: Ranges) {
  const items: unknown[] = Array.isArray(param) ? param : [param];
  const values = items.map(item => (typeof item === 'string' && item.trim() ? Number(item) : item));
  return areNumbersIn(values, ranges) ? (values as { [N in keyof Ranges]: number }) : undefined;
}

/** The position of the first value in the device's status list, and the range of each value. */
export type WriteRule = [position: number, ...ranges: Range[]];

/**
 * Creates a handler for each method in `rules`. It writes the values of the command into the status list. If a value is
 * invalid, it writes none of them and calls `onRefused`. By default, the device then replies with its unchanged status.
 */
export function createWriteHandlers(
  state: unknown[],
  rules: Record<string, WriteRule>,
  onWritten: () => void,
  onRefused = onWritten,
) {
  const handlers: Record<string, CommandHandler> = {};
  for (const [method, [position, ...ranges]] of Object.entries(rules))
    handlers[method] = ({ param }) => {
      const values = parseNumbers(param, ...ranges);
      if (!values) return onRefused();
      state.splice(position, values.length, ...values);
      onWritten();
    };
  return handlers;
}

/**
 * Creates a handler for each method in `rules`. It writes the number of the command into a field of `state`.
 * `onHandled` also runs if the number is invalid.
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

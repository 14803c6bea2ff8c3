/** Functions that write values into the status array of a device, and that simulate changing readings. */
import type { Device, CommandHandler } from '../device.mts';
import { roundToTenth } from './ranges.mts';

const switchWords: Record<string, number> = { open: 1, close: 0 };

/**
 * Converts a command's value for the status array: "open" becomes 1, "close" becomes 0, and numbers in quotes become
 * numbers.
 */
export function parseCommandValue(value: unknown): unknown {
  const text = String(value).trim();
  if (switchWords[text] !== undefined) return switchWords[text];
  const isNumber = text !== '' && !Number.isNaN(Number(text));
  return isNumber ? Number(text) : text;
}

/** Writes values into a status array. `positions` contains the position of each value. */
export function writeValues<Name extends string>(
  state: unknown[],
  positions: Record<Name, number>,
  values: Partial<Record<NoInfer<Name>, unknown>> = {},
) {
  for (const name of Object.keys(values) as Name[]) state[positions[name]] = values[name];
}

/**
 * Creates a command handler for each method in `positions`. The handler writes the command's value into the status
 * array, at the position that belongs to the method. The value isn't checked. If the value is a list, its elements are
 * written one after the other, starting at that position.
 */
export function createUncheckedWriteHandlers(
  state: unknown[],
  positions: Record<string, number>,
  onWritten: () => void,
) {
  const handlers: Record<string, CommandHandler> = {};
  for (const [method, position] of Object.entries(positions))
    handlers[method] = ({ param }) => {
      const values = (Array.isArray(param) ? (param as unknown[]) : [param]).map(parseCommandValue);
      state.splice(position, values.length, ...values);
      onWritten();
    };
  return handlers;
}

/**
 * Returns the target for a reading that should stay nearly constant: the nearest multiple of 0.5, sometimes plus 0.1.
 */
export const chooseSteadyTarget = (device: Device, reading: number) =>
  Math.round(reading * 2) / 2 + (device.random() < 0.5 ? 0.1 : 0);

/** Returns a reading that is a small, random step closer to the target, with one decimal. */
export function moveReadingTowards(device: Device, reading: number, target: number) {
  const difference = target - reading;
  const step = Math.min(Math.abs(difference), 0.1 + 0.3 * device.random());
  return roundToTenth(reading + Math.sign(difference) * step);
}

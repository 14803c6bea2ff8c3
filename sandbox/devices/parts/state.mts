/** What families do alike with the array that they report. */
import type { Device, CommandHandler } from '../device.mts';

const switchWords: Record<string, number> = { open: 1, close: 0 };

/** A command's value as the array holds it: words for on and off, and texts that spell a number, become numbers. */
export function toStateValue(value: unknown): unknown {
  const text = String(value).trim();
  return switchWords[text] ?? (text && !Number.isNaN(Number(text)) ? Number(text) : text);
}

/** Methods that only write: each into its place of the array, a list into the places from there on. */
export const createRawWriteHandlers = (
  state: unknown[],
  positions: Record<string, number>,
  onWritten: () => void,
): Record<string, CommandHandler> =>
  Object.fromEntries(
    Object.entries(positions).map(([method, position]) => [
      method,
      ({ param }) => {
        const values = (Array.isArray(param) ? (param as unknown[]) : [param]).map(toStateValue);
        state.splice(position, values.length, ...values);
        onWritten();
      },
    ]),
  );

/** Where a reading heads while nothing is left to do for it: it stands, but for a tenth, as in a room that is held. */
export const idleTarget = (device: Device, reading: number) =>
  Math.round(reading * 2) / 2 + (device.random() < 0.5 ? 0.1 : 0);

/** A reading on its way: a small step nearer to the target, with one decimal. */
export function stepTowards(device: Device, reading: number, target: number) {
  const step = Math.min(Math.abs(target - reading), 0.1 + 0.3 * device.random());
  return Math.round((reading + Math.sign(target - reading) * step) * 10) / 10;
}

/** Helps device families to write values into their status lists, and to simulate readings. */
import type { Device, CommandHandler } from '../device.mts';

const switchWords: Record<string, number> = { open: 1, close: 0 };

/** Converts a command's value for the status list. "open", "close" and numbers in quotes become numbers. */
export function toStateValue(value: unknown): unknown {
  const text = String(value).trim();
  return switchWords[text] ?? (text && !Number.isNaN(Number(text)) ? Number(text) : text);
}

/**
 * Creates a handler for each method in `positions`. It writes the value of the command at this position of the status
 * list, without checking it. If the value is a list, its elements are written at this and the following positions.
 */
export const createUncheckedWriteHandlers = (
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

/**
 * Returns the target for a reading that should stay nearly constant: the nearest multiple of 0.5, sometimes plus 0.1.
 */
export const chooseIdleTarget = (device: Device, reading: number) =>
  Math.round(reading * 2) / 2 + (device.random() < 0.5 ? 0.1 : 0);

/** Returns a reading that is a small, random step closer to the target, with one decimal. */
export function moveReadingTowards(device: Device, reading: number, target: number) {
  const step = Math.min(Math.abs(target - reading), 0.1 + 0.3 * device.random());
  return Math.round((reading + Math.sign(target - reading) * step) * 10) / 10;
}

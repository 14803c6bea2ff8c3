/** What a device takes as the value of a command, and commands that write only what it takes. */
import type { Reaction } from './device.mts';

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

export const onOff = upTo(1);

export const busAddress: Range = value => value > 0 && upTo(247)(value);
export const baudRate: Range = value => [9600, 14400, 19200, 38400, 56000, 57600, 115200].includes(value);

/** The numbers of a value or a list, quoted or bare: one for each range, or none at all. */
export function taken<Ranges extends Range[]>(param: unknown, ...ranges: Ranges) {
  const values = [param].flat().map(value => (typeof value === 'string' && value.trim() ? Number(value) : value));
  const fits = values.length === ranges.length && values.every((v, i) => typeof v === 'number' && ranges[i]!(v));
  return fits ? (values as { [N in keyof Ranges]: number }) : undefined;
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

export const oneDecimal = (value: number) => Math.round(value * 10) / 10;

/** One of a supply's ten presets: thirteen of its registers, in another order. */
import type { KeypadRow } from '../entry/Keypad';
import { formatVoltage } from '../readings/formats';
import {
  decimalsOf,
  isTemperature,
  keypadFor,
  plainOf,
  registers,
  shownOf,
  type Supply,
  unitOf,
} from '../readings/registers';

/** By position. The last is the one that the supplies call "S-OOTP" here. */
// prettier-ignore
export const groupFields = [
  'V-SET', 'I-SET', 'S-LVP', 'S-OVP', 'S-OCP', 'S-OPP', 'S-OHP_H', 'S-OHP_M', 'S-OAH', 'S-OWH', 'S-OTP', 'S-INI', 'S-ETP',
] as const;
export type GroupField = (typeof groupFields)[number];
export type TypedField = Exclude<GroupField, 'S-INI'>;

/** Raw values, as many as came; NaN where one was no number. */
export type GroupRecord = readonly number[];

const hangsOnModel = (field: GroupField): boolean => decimalsOf({}, field) !== decimalsOf({ model: 0x6001 }, field);

/** The record by names, in a supply's units. While those are unknown, so is all that they scale. */
export function readGroup(record: GroupRecord, units: Supply | undefined): Supply {
  const known = groupFields
    .map((field, position) => [field, record[position] ?? NaN] as const)
    .filter(([field, raw]) => Math.abs(raw) <= Number.MAX_SAFE_INTEGER && (units || !hangsOnModel(field)));
  return { model: units?.model, 'F-C': units?.['F-C'], ...Object.fromEntries(known) };
}

export const fieldText = (group: Supply, field: TypedField): string =>
  registers[field].unit === 'V' ? formatVoltage(plainOf(group, field)) : shownOf(group, field);

export const fieldUnit = (group: Supply, field: GroupField): string => unitOf(group, field) || '--';

export const fieldKeypad = (group: Supply, field: TypedField, take: (raw: number) => void): KeypadRow => ({
  ...keypadFor(group, field, take),
  ...(isTemperature(field) && { maxIntegerDigits: 8, unit: fieldUnit(group, field) }),
});

/**
 * Whether a supply holds what was sent to it. One that counts in binary fractions may give a value back off by one, but not
 * the old one.
 */
export const isStored = (sent: { record: GroupRecord; before: GroupRecord }, back: GroupRecord): boolean =>
  sent.record.every((raw, n) => back[n] === raw || (back[n] !== sent.before[n] && Math.abs(back[n]! - raw) <= 1));

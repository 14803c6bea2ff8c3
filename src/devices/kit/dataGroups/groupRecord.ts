/** One of a supply's ten presets: thirteen of its registers, in another order. */
import type { KeypadRequest } from '../entry/Keypad';
import { formatVoltage } from '../readings/formats';
import {
  registerDecimals,
  isTemperature,
  registerKeypad,
  registerValue,
  registers,
  formatRegister,
  type SupplyValues,
  registerUnit,
} from '../readings/registers';

/** By position. The last is the one that the supplies call "S-OOTP" here. */
// prettier-ignore
export const groupFields = [
  'V-SET', 'I-SET', 'S-LVP', 'S-OVP', 'S-OCP', 'S-OPP', 'S-OHP_H', 'S-OHP_M', 'S-OAH', 'S-OWH', 'S-OTP', 'S-INI', 'S-ETP',
] as const;
export type GroupField = (typeof groupFields)[number];
export type EditableField = Exclude<GroupField, 'S-INI'>;

/** Raw values, as many as came; NaN where one was no number. */
export type GroupRecord = readonly number[];

const dependsOnModel = (field: GroupField): boolean =>
  registerDecimals({}, field) !== registerDecimals({ model: 0x6001 }, field);

/** The record by names, in a supply's units. While those are unknown, so is all that they scale. */
export function parseGroup(record: GroupRecord, units: SupplyValues | undefined): SupplyValues {
  const knownFields = groupFields
    .map((field, position) => [field, record[position] ?? NaN] as const)
    .filter(([field, raw]) => Math.abs(raw) <= Number.MAX_SAFE_INTEGER && (units || !dependsOnModel(field)));
  return { model: units?.model, 'F-C': units?.['F-C'], ...Object.fromEntries(knownFields) };
}

export const fieldText = (group: SupplyValues, field: EditableField): string =>
  registers[field].unit === 'V' ? formatVoltage(registerValue(group, field)) : formatRegister(group, field);

export const fieldUnit = (group: SupplyValues, field: GroupField): string => registerUnit(group, field) || '--';

export const fieldKeypad = (
  group: SupplyValues,
  field: EditableField,
  onEntered: (raw: number) => void,
): KeypadRequest => ({
  ...registerKeypad(group, field, onEntered),
  ...(isTemperature(field) && { maxIntegerDigits: 8, unit: fieldUnit(group, field) }),
});

/**
 * Whether a supply holds what was sent to it. One that counts in binary fractions may give a value back off by one, but not
 * the old one.
 */
export const isStored = (sent: { record: GroupRecord; previousRecord: GroupRecord }, reported: GroupRecord): boolean =>
  sent.record.every(
    (raw, n) => reported[n] === raw || (reported[n] !== sent.previousRecord[n] && Math.abs(reported[n]! - raw) <= 1),
  );

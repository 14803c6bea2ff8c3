/** The values of a data group, one of the ten presets that a power supply stores. */
import type { KeypadRequest } from '../entry/Keypad';
import { formatVoltage } from '../readings/formats';
import {
  getRegisterDecimals,
  isTemperatureRegister,
  createRegisterKeypad,
  getScaledValue,
  registers,
  formatRegister,
  type SupplyValues,
  getRegisterUnit,
} from '../readings/registers';

/** The registers that a data group contains, in the order of its record. */
// prettier-ignore
export const groupFields = [
  'V-SET', 'I-SET', 'S-LVP', 'S-OVP', 'S-OCP', 'S-OPP', 'S-OHP_H', 'S-OHP_M', 'S-OAH', 'S-OWH', 'S-OTP', 'S-INI', 'S-ETP',
] as const;
export type GroupField = (typeof groupFields)[number];
export type EditableField = Exclude<GroupField, 'S-INI'>;

/** The raw values that the supply has sent, possibly too few. `NaN` if a value wasn't a number. */
export type GroupRecord = readonly number[];

/** Whether big models report this field with another number of decimals than small models. */
const scaleDependsOnModel = (field: GroupField): boolean =>
  getRegisterDecimals({}, field) !== getRegisterDecimals({ model: 0x6001 }, field);

/**
 * Returns the values of a record by field, together with the supply's `model` and "F-C". While `units` are unknown, it leaves
 * out all fields whose scale depends on the model.
 */
export function parseGroup(record: GroupRecord, units: SupplyValues | undefined): SupplyValues {
  const knownFields = groupFields
    .map((field, position) => [field, record[position] ?? NaN] as const)
    .filter(([field, raw]) => Math.abs(raw) <= Number.MAX_SAFE_INTEGER && (units || !scaleDependsOnModel(field)));
  return { model: units?.model, 'F-C': units?.['F-C'], ...Object.fromEntries(knownFields) };
}

export const formatGroupField = (group: SupplyValues, field: EditableField): string =>
  registers[field].unit === 'V' ? formatVoltage(getScaledValue(group, field)) : formatRegister(group, field);

export const groupFieldUnit = (group: SupplyValues, field: GroupField): string => getRegisterUnit(group, field) || '--';

export const createGroupFieldKeypad = (
  group: SupplyValues,
  field: EditableField,
  onEntered: (raw: number) => void,
): KeypadRequest => ({
  ...createRegisterKeypad(group, field, onEntered),
  ...(isTemperatureRegister(field) && { maxIntegerDigits: 8, unit: groupFieldUnit(group, field) }),
});

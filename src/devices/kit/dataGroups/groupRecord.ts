/** The values of a data group, one of the ten presets that a power supply stores. */
import type { KeypadRequest } from '../entry/Keypad';
import { formatVoltage } from '../readings/formats';
import {
  firstBigModel,
  getRegisterDecimals,
  isTemperatureRegister,
  createRegisterKeypad,
  getScaledValue,
  registers,
  formatRegister,
  type RegisterName,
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

/**
 * The raw values of a data group, in the order of `groupFields`. Some may be missing, or `NaN` if the supply sent no
 * number.
 */
export type GroupRecord = readonly number[];

/** Whether big models report this field with another number of decimals than small models. */
const scaleDependsOnModel = (field: GroupField): boolean =>
  getRegisterDecimals({}, field) !== getRegisterDecimals({ model: firstBigModel }, field);

/**
 * Returns the values of a record by field, and also the supply's `model` and "F-C" from `units`. Without `units`,
 * leaves out all fields whose scale depends on the model.
 */
export function parseGroup(record: GroupRecord, units: SupplyValues | undefined): SupplyValues {
  const group: Partial<Record<RegisterName, number>> = { model: units?.model, 'F-C': units?.['F-C'] };
  groupFields.forEach((field, position) => {
    const raw = record[position] ?? NaN;
    // This is also false for `NaN`.
    const isValid = Math.abs(raw) <= Number.MAX_SAFE_INTEGER;
    const isScaleKnown = units !== undefined || !scaleDependsOnModel(field);
    if (isValid && isScaleKnown) group[field] = raw;
  });
  return group;
}

/** The value as it is displayed, without the unit. */
export const formatGroupField = (group: SupplyValues, field: EditableField): string =>
  registers[field].unit === 'V' ? formatVoltage(getScaledValue(group, field)) : formatRegister(group, field);

export const groupFieldUnit = (group: SupplyValues, field: GroupField): string => getRegisterUnit(group, field) || '--';

/** The options for `Keypad.open` to edit a value of a data group. `onEntered` gets the raw value. */
export function createGroupFieldKeypad(
  group: SupplyValues,
  field: EditableField,
  onEntered: (raw: number) => void,
): KeypadRequest {
  const request = createRegisterKeypad(group, field, onEntered);
  if (!isTemperatureRegister(field)) return request;
  return { ...request, maxIntegerDigits: 8, unit: groupFieldUnit(group, field) };
}

/**
 * The units of slaves. Slaves on the same bus can use different decimal places and temperature units, so raw values
 * must be converted from one slave to another.
 */
import { toRawNumber } from '../kit/readings/decimals';
import { convertLimit } from '../kit/readings/temperatureUnits';
import {
  getRegisterDecimals,
  isTemperatureRegister,
  type RegisterName,
  type SupplyValues,
} from '../kit/readings/registers';

/**
 * The values that determine a register's scale. A list of slaves doesn't contain models, but only whether a model is
 * big. So `model` is the last of the small models or the first of the big ones.
 */
export type Units = Required<Pick<SupplyValues, 'model' | 'F-C'>>;

export const createUnits = ({ isBigModel, isFahrenheit }: { isBigModel: boolean; isFahrenheit: boolean }): Units => ({
  model: isBigModel ? 0x6001 : 0x6000,
  'F-C': Number(isFahrenheit),
});

export const areUnitsEqual = (units: Units, otherUnits: Units): boolean =>
  units.model === otherUnits.model && units['F-C'] === otherUnits['F-C'];

export const getTemperatureUnit = (units: Units): string => (units['F-C'] ? '℉' : '℃');

/** Whether a raw value of this register means the same in both units. */
export const haveSameScale = (name: RegisterName, units: Units, otherUnits: Units): boolean =>
  isTemperatureRegister(name)
    ? units['F-C'] === otherUnits['F-C']
    : getRegisterDecimals(units, name) === getRegisterDecimals(otherUnits, name);

/**
 * Converts a raw value for a slave with other units. Doesn't convert 0: a limit of 0 means "no limit" in every unit.
 */
export function convertRawValue(raw: number, name: RegisterName, from: Units, to: Units): number {
  if (raw === 0 || haveSameScale(name, from, to)) return raw;
  if (isTemperatureRegister(name)) return convertLimit(raw, to['F-C'] ? 'F' : 'C');
  return toRawNumber(raw, getRegisterDecimals(to, name) - getRegisterDecimals(from, name))!;
}

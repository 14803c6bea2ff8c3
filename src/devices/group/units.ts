/** The slaves of one bus may count in different steps and degrees: what a value of one is for another. */
import { toRawNumber } from '../kit/readings/decimals';
import { toCelsius, toFahrenheit } from '../kit/readings/degrees';
import { registerDecimals, isTemperature, type RegisterName, type SupplyValues } from '../kit/readings/registers';

/** As the register table wants them. A list tells no model, so the last small and the first big one stand for their class. */
export type Units = Required<Pick<SupplyValues, 'model' | 'F-C'>>;

export const createUnits = (isBigModel: boolean, isFahrenheit: boolean): Units => ({
  model: isBigModel ? 0x6001 : 0x6000,
  'F-C': Number(isFahrenheit),
});

export const isSameUnits = (one: Units, other: Units): boolean =>
  one.model === other.model && one['F-C'] === other['F-C'];

export const tempUnit = (units: Units): string => (units['F-C'] ? '℉' : '℃');

/** Whether a raw value of this register means the same to both. */
export const haveSameScale = (name: RegisterName, one: Units, other: Units): boolean =>
  isTemperature(name) ? one['F-C'] === other['F-C'] : registerDecimals(one, name) === registerDecimals(other, name);

/** A limit of 0 is no limit in any unit, so it stays. */
export function convertValue(raw: number, name: RegisterName, from: Units, to: Units): number {
  if (raw === 0 || haveSameScale(name, from, to)) return raw;
  if (isTemperature(name)) return Math.round(to['F-C'] ? toFahrenheit(raw) : toCelsius(raw));
  return toRawNumber(raw, registerDecimals(to, name) - registerDecimals(from, name))!;
}

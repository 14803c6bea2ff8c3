/** Converts the values of a device after its temperature unit has changed. */
import { roundToTenth } from './ranges.mts';

/** Returns functions that convert a temperature, or the difference between two temperatures, to the given unit. */
export function createUnitConverter(unit: 'C' | 'F') {
  const convertDifference = (value: number) => roundToTenth(unit === 'F' ? value * 1.8 : value / 1.8);
  const convertTemperature = (value: number) =>
    unit === 'F' ? roundToTenth(value * 1.8 + 32) : convertDifference(value - 32);
  return { convertTemperature, convertDifference };
}

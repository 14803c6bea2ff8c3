/** How a device turns its values from one temperature unit into the other. */
import { roundToTenth } from './ranges.mts';

export function createUnitConverter(unit: 'C' | 'F') {
  const difference = (value: number) => roundToTenth(unit === 'F' ? value * 1.8 : value / 1.8);
  const temperature = (value: number) => (unit === 'F' ? roundToTenth(value * 1.8 + 32) : difference(value - 32));
  return { temperature, difference };
}

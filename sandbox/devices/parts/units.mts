/** How a device turns its values from one temperature unit into the other. */
import { oneDecimal } from './ranges.mts';

export function toUnit(unit: 'C' | 'F') {
  const difference = (value: number) => oneDecimal(unit === 'F' ? value * 1.8 : value / 1.8);
  const temperature = (value: number) => (unit === 'F' ? oneDecimal(value * 1.8 + 32) : difference(value - 32));
  return { temperature, difference };
}

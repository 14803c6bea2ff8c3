/** Temperature units: their symbols, and conversion between them. */

/**
 * The symbol for a unit that a device reports as "C", "F" or "%". Some screens show °F as two characters (`fahrenheit`). Any
 * other unit, or none, gives `fallback`.
 */
export function unitSymbol(unit: unknown, fahrenheit: '℉' | '°F' = '℉', fallback: string = fahrenheit): string {
  if (unit === 'C') return '℃';
  if (unit === 'F') return fahrenheit;
  return unit === '%' ? '%' : fallback;
}

/** Doesn't round. Multiplying by 9/5 keeps halves exact, so that they round correctly. Multiplying by 1.8 doesn't. */
export const toFahrenheit = (celsius: number): number => (celsius * 9) / 5 + 32;

/** Doesn't round. */
export const toCelsius = (fahrenheit: number): number => ((fahrenheit - 32) * 5) / 9;

/** Converts a limit in whole degrees from the other unit. Doesn't convert 0, because it means "no limit" in both units. */
export const convertLimit = (limit: number, unit: 'C' | 'F'): number =>
  limit && Math.round(unit === 'F' ? toFahrenheit(limit) : toCelsius(limit));

/** Temperature units: their symbols, and conversion between them. */

interface SymbolOptions {
  /** The symbol for °F. Some screens show it as two characters. */
  fahrenheit?: '℉' | '°F';
  /** The text for an unknown or missing unit. By default, the symbol for °F. */
  fallback?: string;
}

/** The symbol for a unit that a device reports as "C", "F" or "%". */
export function unitSymbol(unit: unknown, { fahrenheit = '℉', fallback = fahrenheit }: SymbolOptions = {}): string {
  if (unit === 'C') return '℃';
  if (unit === 'F') return fahrenheit;
  return unit === '%' ? '%' : fallback;
}

/** Doesn't round. Multiplying by 9/5 keeps halves exact, so that they round correctly. Multiplying by 1.8 doesn't. */
export const toFahrenheit = (celsius: number): number => (celsius * 9) / 5 + 32;

/** Doesn't round. */
export const toCelsius = (fahrenheit: number): number => ((fahrenheit - 32) * 5) / 9;

/**
 * Converts a limit in whole degrees from the other unit. Doesn't convert 0, because it means "no limit" in both units.
 */
export const convertLimit = (limit: number, unit: 'C' | 'F'): number =>
  limit && Math.round(unit === 'F' ? toFahrenheit(limit) : toCelsius(limit));

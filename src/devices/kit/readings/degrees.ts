/**
 * The sign of the unit that a device names. Some screens write that of Fahrenheit in two characters; `otherwise` stands for
 * any other letter, and for none.
 */
export function unitSymbol(unit: unknown, fahrenheit: '℉' | '°F' = '℉', fallback: string = fahrenheit): string {
  return unit === 'C' ? '℃' : unit === 'F' ? fahrenheit : unit === '%' ? '%' : fallback;
}

/** Temperatures from one scale to the other, unrounded. Nine fifths meet every half exactly, which 1.8 does not. */
export const toFahrenheit = (celsius: number): number => (celsius * 9) / 5 + 32;

export const toCelsius = (fahrenheit: number): number => ((fahrenheit - 32) * 5) / 9;

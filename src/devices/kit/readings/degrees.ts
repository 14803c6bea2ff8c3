/** Temperatures from one scale to the other, unrounded. Nine fifths meet every half exactly, which 1.8 does not. */
export const toFahrenheit = (celsius: number): number => (celsius * 9) / 5 + 32;

export const toCelsius = (fahrenheit: number): number => ((fahrenheit - 32) * 5) / 9;

/** One widget in the gallery: what can be set in it, and how it is drawn with that. */
import type { ReactNode } from 'react';

/**
 * By option: its choices, the default first; `undefined` leaves it to the widget. What is no plain value gets a name here,
 * and `draw` knows what it stands for. Where one is seen only beside another, `draw` switches that on too.
 */
export type ExhibitOptions = Record<string, readonly (string | number | boolean | undefined)[]>;

export interface Exhibit {
  /** As in docs/kit.md. */
  name: string;
  options: ExhibitOptions;
  render: (chosenOptions: never) => ReactNode;
  /** Where all its forms are shown, several stand side by side. */
  small?: boolean;
  /** It is a card itself, or a whole page: it stands in no other card. */
  hasOwnBackground?: boolean;
}

export const exhibit = <const C extends ExhibitOptions>(
  name: string,
  options: C,
  render: (chosenOptions: { [Option in keyof C]: C[Option][number] }) => ReactNode,
  flags: Pick<Exhibit, 'small' | 'hasOwnBackground'> = {},
): Exhibit => ({ name, options, render, ...flags });

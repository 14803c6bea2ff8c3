/** One widget in the gallery: what can be set in it, and how it is drawn with that. */
import type { ReactNode } from 'react';

/**
 * By option: its choices, the default first; `undefined` leaves it to the widget. What is no plain value gets a name here,
 * and `draw` knows what it stands for. Where one is seen only beside another, `draw` switches that on too.
 */
export type Choices = Record<string, readonly (string | number | boolean | undefined)[]>;

export interface Exhibit {
  /** As in docs/kit.md. */
  name: string;
  options: Choices;
  draw: (chosen: never) => ReactNode;
  /** Where all its forms are shown, several stand side by side. */
  small?: boolean;
  /** It is a card itself, or a whole page: it stands in no other card. */
  ownGround?: boolean;
}

export const exhibit = <const C extends Choices>(
  name: string,
  options: C,
  draw: (chosen: { [Option in keyof C]: C[Option][number] }) => ReactNode,
  more: Pick<Exhibit, 'small' | 'ownGround'> = {},
): Exhibit => ({ name, options, draw, ...more });

/** The demo of one widget in the gallery: its options, and how to render the widget with them. */
import type { ReactNode } from 'react';

/**
 * The choices that the gallery offers for each option of a widget, usually a prop. The first choice is the default, and
 * `undefined` leaves the prop out.
 *
 * For objects and other complex values, use a text as the choice, and let `render` create the value. If an option only
 * has an effect together with a second option, let `render` set that option too.
 */
export type DemoOptions = Record<string, readonly (string | number | boolean | undefined)[]>;

export interface WidgetDemo {
  /** The name of the widget's component. */
  name: string;
  options: DemoOptions;
  render: (chosenOptions: never) => ReactNode;
  /** Several variants fit next to each other. */
  small?: boolean;
  /** The widget is a card or a whole screen, so the gallery doesn't draw a card around it. */
  hasOwnBackground?: boolean;
}

export const createDemo = <const C extends DemoOptions>(
  name: string,
  options: C,
  render: (chosenOptions: { [Option in keyof C]: C[Option][number] }) => ReactNode,
  layout: Pick<WidgetDemo, 'small' | 'hasOwnBackground'> = {},
): WidgetDemo => ({ name, options, render, ...layout });

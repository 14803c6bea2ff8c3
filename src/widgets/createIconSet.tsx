/** Creates icon components from a table with a name, an icon, a default size and a default color in each row. */
import type { ReactNode } from 'react';

import { VectorIcon } from '../platform/display/VectorIcon';
import type { IconName } from './Icon';
import { icons } from './icons';

/** One of the app's icons, or an SVG path on a 24 × 24 grid. */
type IconSource = IconName | { path: string };
type Icon = (props: { size?: number; color?: string }) => ReactNode;

export function createIconSet<Name extends string>(
  iconRows: Record<Name, readonly [source: IconSource, size: number, color: string]>,
): Readonly<Record<Name, Icon>> {
  const createIcon =
    ([source, defaultSize, defaultColor]: (typeof iconRows)[Name]): Icon =>
    ({ size = defaultSize, color = defaultColor }) => (
      <VectorIcon path={typeof source === 'string' ? icons[source][1] : source.path} size={size} color={color} />
    );
  return Object.fromEntries(
    Object.entries(iconRows).map(([name, row]) => [name, createIcon(row as (typeof iconRows)[Name])]),
  ) as never;
}

/** Creates icon components from a table with a name, an icon, a default size and a default color in each row. */
import type { ReactNode } from 'react';

import { VectorIcon } from '../platform/display/VectorIcon';
import type { IconName } from './Icon';
import { icons } from './icons';

/** One of the app's icons, or an SVG path on a 24 × 24 grid. */
type IconSource = IconName | { path: string };
type IconRow = readonly [source: IconSource, size: number, color: string];
type Icon = (props: { size?: number; color?: string }) => ReactNode;

export function createIconSet<Name extends string>(iconRows: Record<Name, IconRow>): Readonly<Record<Name, Icon>> {
  const iconSet: Partial<Record<string, Icon>> = {};
  for (const [name, row] of Object.entries<IconRow>(iconRows)) iconSet[name] = createIcon(row);
  return iconSet as Record<Name, Icon>;
}

const createIcon =
  ([source, defaultSize, defaultColor]: IconRow): Icon =>
  ({ size = defaultSize, color = defaultColor }) => {
    const path = typeof source === 'string' ? icons[source][1] : source.path;
    return <VectorIcon path={path} size={size} color={color} />;
  };

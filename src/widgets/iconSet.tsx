/** Icons that a family's pages know by names of their own, each with its usual size and colour. */
import type { ReactNode } from 'react';

import { VectorIcon } from '../platform/display/VectorIcon';
import type { PictureName } from './Picture';
import { pictures } from './pictures';

/** One of the app's pictures, or a path on a grid of 24 that no other page needs. */
type Drawing = PictureName | { path: string };
type Icon = (props: { size?: number; color?: string }) => ReactNode;

export function iconSet<Name extends string>(
  rows: Record<Name, readonly [drawing: Drawing, size: number, color: string]>,
): Readonly<Record<Name, Icon>> {
  const icon =
    ([drawing, usualSize, usualColor]: (typeof rows)[Name]): Icon =>
    ({ size = usualSize, color = usualColor }) => (
      <VectorIcon path={typeof drawing === 'string' ? pictures[drawing][1] : drawing.path} size={size} color={color} />
    );
  return Object.fromEntries(
    Object.entries(rows).map(([name, row]) => [name, icon(row as (typeof rows)[Name])]),
  ) as never;
}

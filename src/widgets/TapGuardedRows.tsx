/**
 * List rows that ignore taps for a moment after they have moved, because the user may have aimed at the row that was
 * there before.
 */
import { Children, isValidElement, type ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { blockTapProps } from '../platform/input/blockTouch';
import { useRecentlyMovedRows } from './useRecentlyMoved';

interface TapGuardedRowProps {
  /** True while `useRecentlyMoved` returns this row's id. */
  ignoresTaps: boolean;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

export const TapGuardedRow = ({ ignoresTaps, style, children }: TapGuardedRowProps) => (
  <View style={style}>
    {children}
    {ignoresTaps ? <View collapsable={false} {...blockTapProps} style={StyleSheet.absoluteFill} /> : null}
  </View>
);

/** Wraps each child in a `TapGuardedRow` with this `style`. The key of a child must stay the same when it moves. */
export function TapGuardedRows({ style, children }: Pick<TapGuardedRowProps, 'style' | 'children'>) {
  const rows = Children.toArray(children).filter(isValidElement);
  const keys = rows.map(({ key }) => String(key));
  const recentlyMoved = useRecentlyMovedRows(keys);
  return rows.map((row, n) => (
    <TapGuardedRow key={keys[n]} ignoresTaps={recentlyMoved.has(keys[n]!)} style={style}>
      {row}
    </TapGuardedRow>
  ));
}

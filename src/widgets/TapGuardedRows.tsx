/** Rows that may come to lie under a finger by themselves, and then take no taps for a moment. */
import { Children, isValidElement, type ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { blockTapProps } from '../platform/input/blockTouch';
import { useRecentlyMoved } from './useRecentlyMoved';

interface TapGuardedRowProps {
  /** What `useSettling` says of it. */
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

/** Around the rows of a plain list, each with a key that stays its own when another goes. `style` is every row's. */
export function TapGuardedRows({ style, children }: Pick<TapGuardedRowProps, 'style' | 'children'>) {
  const rows = Children.toArray(children).filter(isValidElement);
  const keys = rows.map(({ key }) => String(key));
  const recentlyMoved = useRecentlyMoved(
    keys.map((id, top) => ({ id, top })),
    keys.length,
  );
  return rows.map((row, n) => (
    <TapGuardedRow key={keys[n]} ignoresTaps={recentlyMoved.has(keys[n]!)} style={style}>
      {row}
    </TapGuardedRow>
  ));
}

/** Rows that may come to lie under a finger by themselves, and then take no taps for a moment. */
import { Children, isValidElement, type ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { swallowingTaps } from '../platform/input/swallowing';
import { useSettling } from './settling';

interface SettlingRowProps {
  /** What `useSettling` says of it. */
  settles: boolean;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

export const SettlingRow = ({ settles, style, children }: SettlingRowProps) => (
  <View style={style}>
    {children}
    {settles ? <View collapsable={false} {...swallowingTaps} style={StyleSheet.absoluteFill} /> : null}
  </View>
);

/** Around the rows of a plain list, each with a key that stays its own when another goes. `style` is every row's. */
export function SettlingRows({ style, children }: Pick<SettlingRowProps, 'style' | 'children'>) {
  const rows = Children.toArray(children).filter(isValidElement);
  const keys = rows.map(({ key }) => String(key));
  const moved = useSettling(
    keys.map((id, top) => ({ id, top })),
    keys.length,
  );
  return rows.map((row, n) => (
    <SettlingRow key={keys[n]} settles={moved.has(keys[n]!)} style={style}>
      {row}
    </SettlingRow>
  ));
}

/** A row whose tick switches on the value that stands at its end. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { colors } from '../../../widgets/theme';
import { Tick } from '../../../widgets/entry/Tick';

export interface TickRowProps {
  /** Nothing until the device has told. */
  on: boolean | undefined;
  text: string;
  onPress: () => void;
  children: ReactNode;
}

export const TickRow = ({ children, ...tick }: TickRowProps) => (
  <View style={styles.row}>
    <Tick {...tick} style={styles.tick} />
    {children}
  </View>
);

const styles = StyleSheet.create({
  row: {
    minHeight: 54,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.line,
  },
  tick: { flex: 1, paddingHorizontal: 0 },
});

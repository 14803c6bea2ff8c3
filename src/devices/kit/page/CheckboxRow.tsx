/** A row with a checkbox, and at its end the value that the checkbox enables. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { colors } from '../../../widgets/theme';
import { Checkbox } from '../../../widgets/entry/Checkbox';

export interface CheckboxRowProps {
  /** `undefined` until the device reports it. */
  on: boolean | undefined;
  text: string;
  onPress: () => void;
  children: ReactNode;
}

export const CheckboxRow = ({ children, ...checkboxProps }: CheckboxRowProps) => (
  <View style={styles.row}>
    <Checkbox {...checkboxProps} style={styles.checkbox} />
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
  checkbox: { flex: 1, paddingHorizontal: 0 },
});

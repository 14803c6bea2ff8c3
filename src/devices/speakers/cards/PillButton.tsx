/** A small, rounded button for the end of a row. */
import type { ReactNode } from 'react';
import { StyleSheet } from 'react-native';

import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';

export interface PillButtonProps {
  text: string;
  icon?: ReactNode;
  onPress: () => void;
  testID?: string;
}

/**
 * `onPress` and `testID` reach `Touch` through the spread. The text is trimmed here, so callers
 * can pass translations with spaces around them. With `hitSlop`, the touch area is 34 + 6 + 6 = 46
 * high.
 */
export const PillButton = ({ text, icon, ...touchProps }: PillButtonProps) => (
  <Touch {...touchProps} hitSlop={6} style={styles.pill}>
    {icon}
    <Text style={styles.text}>{text.trim()}</Text>
  </Touch>
);

/**
 * The radius is half of the height, which rounds the ends fully. Change both together.
 */
const styles = StyleSheet.create({
  pill: {
    height: 34,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingHorizontal: 14,
    borderRadius: 17,
    backgroundColor: colors.accentSoft,
  },
  text: { fontSize: font.small, fontWeight: '600', color: colors.accentDeep },
});

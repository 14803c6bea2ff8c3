/** A button with a text. */
import { ActivityIndicator, type StyleProp, StyleSheet, type ViewStyle } from 'react-native';

import { Icon, type IconName } from '../Icon';
import { Text } from '../Text';
import { colors, font, radius } from '../theme';
import { Touch } from '../Touch';
import { useDoubleTapGuard } from '../useDoubleTapGuard';

export interface ButtonProps {
  text: string;
  icon?: IconName;
  /** If it returns a promise, the button ignores taps until the promise settles. */
  onPress: () => unknown;
  /**
   * "main" is for the most important action of a page and "quiet" for the others. "danger" is for an action that stops
   * or deletes something at once, and "delete" for one that asks the user to confirm first.
   */
  tone?: 'main' | 'quiet' | 'danger' | 'delete';
  disabled?: boolean;
  /** A second tap within this time, in ms, is ignored. Use a longer time where a second tap would cost money. */
  minTapInterval?: number;
  /** Shows a spinner. The button still accepts taps. */
  busy?: boolean;
  testID?: string;
  style?: StyleProp<ViewStyle>;
}

const contentColors = { main: colors.card, quiet: colors.text, danger: colors.card, delete: colors.bad };

export const Button = ({ text, icon, tone = 'main', busy, minTapInterval, style, onPress, ...rest }: ButtonProps) => (
  <Touch
    {...rest}
    onPress={useDoubleTapGuard(onPress, minTapInterval).press}
    label={text}
    style={[styles.button, styles[tone], style]}
  >
    {busy ? <ActivityIndicator size={20} color={contentColors[tone]} /> : null}
    {icon && !busy ? <Icon name={icon} size={20} color={contentColors[tone]} /> : null}
    <Text numberOfLines={2} style={[styles.text, { color: contentColors[tone] }]}>
      {text}
    </Text>
  </Touch>
);

const styles = StyleSheet.create({
  button: {
    height: 48,
    borderRadius: radius.button,
    paddingHorizontal: 20,
    flexDirection: 'row',
    gap: 8,
    alignItems: 'center',
    justifyContent: 'center',
  },
  main: { backgroundColor: colors.accentBackground },
  quiet: { backgroundColor: colors.card, borderWidth: 1, borderColor: colors.border },
  danger: { backgroundColor: colors.bad },
  delete: { backgroundColor: colors.card },
  text: {
    fontSize: font.text,
    lineHeight: 20,
    fontWeight: '600',
    textAlign: 'center',
    flexShrink: 1,
  },
});

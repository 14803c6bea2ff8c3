/** The buttons with a text in them. */
import { ActivityIndicator, type StyleProp, StyleSheet, type ViewStyle } from 'react-native';

import { Icon, type IconName } from '../Icon';
import { Text } from '../Text';
import { colors, font, radius } from '../theme';
import { Touch } from '../Touch';
import { useDebouncedPress } from '../useDebouncedPress';

export interface ButtonProps {
  text: string;
  icon?: IconName;
  /** The button rests until a promise of it has settled. */
  onPress: () => unknown;
  /** "main" once a page, "quiet" beside it, "danger" for what acts at once, "delete" for what asks before it does. */
  tone?: 'main' | 'quiet' | 'danger' | 'delete';
  disabled?: boolean;
  /** Taps that lie no further apart, in ms, are one: longer than usual where the second would cost money. */
  debounce?: number;
  /** What it began is under way. It can be tapped again all the same. */
  busy?: boolean;
  testID?: string;
  style?: StyleProp<ViewStyle>;
}

const contentColors = { main: colors.card, quiet: colors.text, danger: colors.card, delete: colors.bad };

export const Button = ({ text, icon, tone = 'main', busy, debounce, style, onPress, ...rest }: ButtonProps) => (
  <Touch
    {...rest}
    onPress={useDebouncedPress(onPress, debounce).press}
    label={text}
    style={[styles.button, styles[tone], style]}
  >
    {busy ? (
      <ActivityIndicator size={20} color={contentColors[tone]} />
    ) : icon ? (
      <Icon name={icon} size={20} color={contentColors[tone]} />
    ) : null}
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

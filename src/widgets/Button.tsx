/** The buttons with a text in them. */
import { ActivityIndicator, type StyleProp, StyleSheet, type ViewStyle } from 'react-native';

import { Text } from './Text';
import { colors, radius } from './theme';
import { Touch } from './Touch';

export interface ButtonProps {
  text: string;
  onPress: () => void;
  /** "main" once a page, "quiet" beside it, "danger" for what can't be undone. */
  tone?: 'main' | 'quiet' | 'danger';
  busy?: boolean;
  disabled?: boolean;
  testID?: string;
  style?: StyleProp<ViewStyle>;
}

export const Button = ({ text, tone = 'main', busy, disabled, style, ...rest }: ButtonProps) => (
  <Touch {...rest} label={text} disabled={disabled ?? busy} style={[styles.button, styles[tone], style]}>
    {busy ? (
      <ActivityIndicator color={tone === 'main' ? colors.card : colors.accent} />
    ) : (
      <Text numberOfLines={1} style={[styles.text, tone === 'quiet' && { color: colors.text }]}>
        {text}
      </Text>
    )}
  </Touch>
);

const styles = StyleSheet.create({
  button: {
    height: 48,
    borderRadius: radius.button,
    paddingHorizontal: 20,
    alignItems: 'center',
    justifyContent: 'center',
  },
  main: { backgroundColor: colors.accent },
  quiet: { backgroundColor: colors.card, borderWidth: 1, borderColor: colors.line },
  danger: { backgroundColor: colors.bad },
  text: { color: colors.card, fontSize: 16, fontWeight: '600' },
});

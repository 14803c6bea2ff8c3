/** The buttons with a text in them. */
import { ActivityIndicator, type StyleProp, StyleSheet, type ViewStyle } from 'react-native';

import { Picture, type PictureName } from '../Picture';
import { Text } from '../Text';
import { colors, font, radius } from '../theme';
import { Touch } from '../Touch';
import { useOnce } from '../useOnce';

export interface ButtonProps {
  text: string;
  picture?: PictureName;
  onPress: () => void;
  /** "main" once a page, "quiet" beside it, "danger" for what can't be undone. */
  tone?: 'main' | 'quiet' | 'danger';
  disabled?: boolean;
  /** What it began is under way. It can be tapped again all the same. */
  busy?: boolean;
  testID?: string;
  style?: StyleProp<ViewStyle>;
}

export const Button = ({ text, picture, tone = 'main', busy, style, onPress, ...rest }: ButtonProps) => (
  <Touch {...rest} onPress={useOnce(onPress).press} label={text} style={[styles.button, styles[tone], style]}>
    {busy ? (
      <ActivityIndicator size={20} color={tone === 'quiet' ? colors.text : colors.card} />
    ) : picture ? (
      <Picture name={picture} size={20} color={tone === 'quiet' ? colors.text : colors.card} />
    ) : null}
    <Text numberOfLines={2} style={[styles.text, tone === 'quiet' && { color: colors.text }]}>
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
  main: { backgroundColor: colors.accentGround },
  quiet: { backgroundColor: colors.card, borderWidth: 1, borderColor: colors.line },
  danger: { backgroundColor: colors.bad },
  text: {
    color: colors.card,
    fontSize: font.text,
    lineHeight: 20,
    fontWeight: '600',
    textAlign: 'center',
    flexShrink: 1,
  },
});

/** A text input with a label. */
import { type ReactNode, useState } from 'react';
import { type StyleProp, StyleSheet, type TextStyle, View } from 'react-native';

import { Icon, type IconName } from '../Icon';
import { Text, TextInput, type TextInputProps } from '../Text';
import { colors, font, radius } from '../theme';
import { Touch } from '../Touch';
import { useFocus } from './useFocus';

export interface FieldProps extends TextInputProps {
  /** Read by screen readers, and shown above the field unless `hideLabel` or `inCard` is set. */
  label: string;
  hideLabel?: boolean;
  /**
   * Draws the field as a row of a card: with a line below instead of a frame, and with the label as the placeholder.
   */
  inCard?: boolean;
  /** Hides the line below a field with `inCard`. Set this for the last row of a card. */
  last?: boolean;
  /** Hides the typed characters. A button with an eye shows them. */
  secret?: boolean;
  icon?: IconName;
  /** Shown inside the field, before the text. */
  prefix?: ReactNode;
  /** Shown inside the field, after the text. */
  suffix?: ReactNode;
}

/**
 * The placeholder of a text input, in a smaller font. It is a separate text: if the input itself had another font size
 * while it is empty, an iPhone would end the input of a Chinese character after the first letter. Place it before the
 * input, whose own placeholder must be transparent.
 */
export const InputHint = ({ text, value, style }: { text?: string; value?: string; style?: StyleProp<TextStyle> }) =>
  text && !value ? (
    <Text aria-hidden numberOfLines={2} style={[styles.hint, style]}>
      {text}
    </Text>
  ) : null;

export function Field({ label, hideLabel, inCard, last, secret, icon, prefix, suffix, style, ...rest }: FieldProps) {
  const [isFocused, focusListeners] = useFocus(rest);
  const [isRevealed, setIsRevealed] = useState(false);
  const hint = rest.placeholder ?? (inCard ? label : undefined);
  return (
    <View>
      {hideLabel || inCard ? null : <Text style={styles.label}>{label}</Text>}
      <View style={[styles.frame, inCard && styles.inCard, last && styles.last, isFocused && styles.focus]}>
        {icon ? <Icon name={icon} size={20} color={colors.quiet} /> : null}
        {prefix}
        <View style={styles.inputArea}>
          <InputHint text={hint} value={rest.value} />
          <TextInput
            aria-label={label}
            placeholder={hint}
            placeholderTextColor="transparent"
            secureTextEntry={secret && !isRevealed}
            autoCapitalize="none"
            autoCorrect={false}
            style={[styles.input, style]}
            {...rest}
            {...focusListeners}
          />
        </View>
        {secret ? (
          <Touch
            label={label}
            role="switch"
            on={isRevealed}
            hitSlop={10}
            keepsKeyboard
            onPress={() => setIsRevealed(!isRevealed)}
          >
            <Icon name={isRevealed ? 'eye' : 'eyeOff'} size={20} color={colors.quiet} />
          </Touch>
        ) : null}
        {suffix}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  label: { color: colors.quiet, fontSize: font.small, marginBottom: 6, marginLeft: 4 },
  frame: {
    height: 50,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: 14,
    backgroundColor: colors.card,
    borderRadius: radius.field,
    borderWidth: 1,
    borderColor: colors.border,
  },
  inCard: {
    height: 52,
    paddingHorizontal: 0,
    borderWidth: 0,
    borderBottomWidth: 1,
    borderRadius: 0,
    borderColor: colors.line,
  },
  last: { borderColor: 'transparent' },
  focus: { borderColor: colors.accent },
  inputArea: { flex: 1, height: '100%', justifyContent: 'center' },
  hint: {
    position: 'absolute',
    left: 0,
    right: 0,
    color: colors.quiet,
    fontSize: font.small,
    lineHeight: 17,
    pointerEvents: 'none',
  },
  input: { width: '100%', height: '100%', fontSize: font.text },
});

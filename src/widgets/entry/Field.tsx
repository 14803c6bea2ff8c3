/** A text field with its label. */
import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { Picture, type PictureName } from '../Picture';
import { Text, TextInput, type TextInputProps } from '../Text';
import { colors, font, radius } from '../theme';
import { Touch } from '../Touch';
import { useFocus } from './useFocus';

export interface FieldProps extends TextInputProps {
  /** Read out by screen readers, and drawn above the field unless `bare`. */
  label: string;
  bare?: boolean;
  /** One row of a card among others: a line below it in place of a frame, and its label as the hint. */
  inCard?: boolean;
  /** The last row of a card has no line below it. */
  last?: boolean;
  /** Masks what is typed; an eye shows it. */
  secret?: boolean;
  picture?: PictureName;
  /** In the field, before and behind what is typed. */
  before?: ReactNode;
  behind?: ReactNode;
}

const longestPlainHint = 20;
/** For an input while it is empty. */
export const hintText = { fontSize: font.small };

export function Field({ label, bare, inCard, last, secret, picture, before, behind, style, ...rest }: FieldProps) {
  const [focus, listeners] = useFocus(rest);
  const [open, setOpen] = useState(false);
  const hint = rest.placeholder ?? (inCard ? label : undefined);
  // A field's own hint has one line, which on a narrow phone holds no sentence.
  const wrapsHint = hint !== undefined && hint.length > longestPlainHint;
  return (
    <View>
      {bare || inCard ? null : <Text style={styles.label}>{label}</Text>}
      <View style={[styles.frame, inCard && styles.inCard, last && styles.last, focus && styles.focus]}>
        {picture ? <Picture name={picture} size={20} color={colors.quiet} /> : null}
        {before}
        <View style={styles.room}>
          {wrapsHint && !rest.value ? (
            <Text aria-hidden numberOfLines={2} style={styles.hint}>
              {hint}
            </Text>
          ) : null}
          <TextInput
            aria-label={label}
            placeholder={hint}
            placeholderTextColor={wrapsHint ? 'transparent' : colors.quiet}
            secureTextEntry={secret && !open}
            autoCapitalize="none"
            autoCorrect={false}
            style={[styles.input, style, rest.value === '' && hintText]}
            {...rest}
            {...listeners}
          />
        </View>
        {secret ? (
          <Touch label={label} role="switch" on={open} reach={10} keepsKeyboard onPress={() => setOpen(!open)}>
            <Picture name={open ? 'eye' : 'eyeOff'} size={20} color={colors.quiet} />
          </Touch>
        ) : null}
        {behind}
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
    borderColor: colors.rim,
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
  room: { flex: 1, height: '100%', justifyContent: 'center' },
  hint: {
    position: 'absolute',
    left: 0,
    right: 0,
    color: colors.quiet,
    ...hintText,
    lineHeight: 17,
    pointerEvents: 'none',
  },
  input: { width: '100%', height: '100%', fontSize: font.text },
});

/** A text field with its label, and the switch. */
import { type ReactNode, type Ref, useState } from 'react';
import { type TextInputProps, StyleSheet, View } from 'react-native';

import { Picture, type PictureName } from './Picture';
import { Text, TextInput } from './Text';
import { colors, radius } from './theme';
import { Touch } from './Touch';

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
  ref?: Ref<TextInput>;
}

export function Field({
  label,
  bare,
  inCard,
  last,
  secret,
  picture,
  before,
  behind,
  style,
  onFocus,
  onBlur,
  ...rest
}: FieldProps) {
  const [focus, setFocus] = useState(false);
  const [open, setOpen] = useState(false);
  return (
    <View>
      {bare || inCard ? null : <Text style={styles.label}>{label}</Text>}
      <View style={[styles.frame, inCard && styles.inCard, last && styles.last, focus && styles.focus]}>
        {picture ? <Picture name={picture} size={20} color={colors.quiet} /> : null}
        {before}
        <TextInput
          aria-label={label}
          placeholder={inCard ? label : undefined}
          secureTextEntry={secret && !open}
          autoCapitalize="none"
          autoCorrect={false}
          onFocus={event => {
            setFocus(true);
            onFocus?.(event);
          }}
          onBlur={event => {
            setFocus(false);
            onBlur?.(event);
          }}
          style={[styles.input, style]}
          {...rest}
        />
        {secret ? (
          <Touch label={label} role="switch" on={open} reach={10} onPress={() => setOpen(!open)}>
            <Picture name={open ? 'eye' : 'eyeOff'} size={20} color={colors.quiet} />
          </Touch>
        ) : null}
        {behind}
      </View>
    </View>
  );
}

export const Switch = (props: { on: boolean; label: string; onPress: () => void; testID?: string }) => (
  <Touch {...props} role="switch" reach={8} style={[styles.track, props.on && styles.trackOn]}>
    <View style={[styles.thumb, props.on && styles.thumbOn]} />
  </Touch>
);

const styles = StyleSheet.create({
  label: { color: colors.quiet, fontSize: 13, marginBottom: 6, marginLeft: 4 },
  frame: {
    height: 50,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: 14,
    backgroundColor: colors.card,
    borderRadius: radius.field,
    borderWidth: 1,
    borderColor: colors.line,
  },
  inCard: { height: 52, paddingHorizontal: 0, borderWidth: 0, borderBottomWidth: 1, borderRadius: 0 },
  last: { borderColor: 'transparent' },
  focus: { borderColor: colors.accent },
  input: { flex: 1, minWidth: 0, height: '100%', fontSize: 16 },
  track: { width: 48, height: 28, borderRadius: 14, padding: 3, backgroundColor: colors.offline },
  trackOn: { backgroundColor: colors.accent },
  thumb: { width: 22, height: 22, borderRadius: 11, backgroundColor: colors.card },
  thumbOn: { transform: [{ translateX: 20 }] },
});

/** The two boxes that hold a number with its unit: one is tapped, the other typed in. They look alike. */
import { useEffect, useRef } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { numberKeyboard, selectAll } from '../../platform/input/keyboard';
import { Text, TextInput, type TextInputProps } from '../Text';
import { colors, font } from '../theme';
import { Touch } from '../Touch';
import { useFocus } from './useFocus';
import { plainNumber } from './plainNumber';

interface BoxProps {
  /** What a screen reader calls it. */
  label: string;
  unit?: string;
  style?: StyleProp<ViewStyle>;
  testID?: string;
}

/** A tap opens the keypad or a dialog. A value that nobody knows reads "--". */
export const ValueBox = ({
  label,
  value = '--',
  unit,
  style,
  ...touch
}: BoxProps & { value: string | undefined; onPress?: () => void; disabled?: boolean }) => (
  <Touch {...touch} label={`${label} ${value}${unit ?? ''}`} reach={4} style={[styles.box, style]}>
    <Text numberOfLines={1} style={styles.value}>
      {value}
    </Text>
    {unit ? <Text style={styles.unit}>{unit}</Text> : null}
  </Touch>
);

export type NumberFieldProps = BoxProps & Omit<TextInputProps, 'style' | 'ref'>;

/** Unless told otherwise it has a keyboard with minus and point, which the phones' number pads may lack. */
export function NumberField({ label, unit, style, onChangeText, ...input }: NumberFieldProps) {
  const [focus, listeners] = useFocus(input);
  const [field, isFresh] = [useRef<TextInput>(null), useRef(false)];
  const { value } = input;
  // A field may show another text once it has the focus, or its device may have told a new one: that is old text too.
  useEffect(() => {
    if (isFresh.current && value) selectAll(field.current, value.length);
  }, [field, isFresh, value]);
  return (
    <View style={[styles.box, styles.field, focus && !input.readOnly && styles.focus, style]}>
      <TextInput
        aria-label={label}
        keyboardType={numberKeyboard}
        returnKeyType="done"
        autoCorrect={false}
        selectTextOnFocus
        {...input}
        onChangeText={
          onChangeText &&
          (text => {
            isFresh.current = false;
            onChangeText(plainNumber(text));
          })
        }
        onFocus={() => {
          isFresh.current = true;
          listeners.onFocus?.();
        }}
        onBlur={() => {
          isFresh.current = false;
          listeners.onBlur?.();
        }}
        ref={field}
        style={[styles.value, styles.input, input.readOnly && styles.readOnly]}
      />
      {unit ? <Text style={styles.unit}>{unit}</Text> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  box: {
    minWidth: 88,
    height: 38,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: 4,
    paddingHorizontal: 10,
    borderRadius: 10,
    borderWidth: 1,
    borderColor: colors.line,
    backgroundColor: colors.page,
  },
  field: { width: 104 },
  focus: { borderColor: colors.accent, backgroundColor: colors.card },
  value: { flexShrink: 1, fontSize: font.text, fontWeight: '600', fontVariant: ['tabular-nums'] },
  input: { flex: 1, minWidth: 0, height: '100%', textAlign: 'right' },
  readOnly: { color: colors.quiet },
  unit: { color: colors.quiet, fontSize: font.small },
});

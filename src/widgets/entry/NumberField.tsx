/** The two boxes that hold a number with its unit: one is tapped, the other typed in. They look alike. */
import { useEffect, useRef, useState } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { numberKeyboard, selectAll } from '../../platform/input/keyboard';
import type { Palette } from '../palettes';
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
  palette = colors,
  ...touch
}: BoxProps & { value: string | undefined; onPress?: () => void; disabled?: boolean; palette?: Palette }) => (
  <Touch
    {...touch}
    label={`${label} ${value}${unit ?? ''}`}
    reach={4}
    style={[styles.box, { borderColor: palette.rim, backgroundColor: palette.page }, style]}
  >
    <Text numberOfLines={1} style={[styles.value, { color: palette.text }]}>
      {value}
    </Text>
    {unit ? <Text style={[styles.unit, { color: palette.quiet }]}>{unit}</Text> : null}
  </Touch>
);

export type NumberFieldProps = BoxProps &
  Omit<TextInputProps, 'style' | 'ref' | 'onChangeText'> & {
    /** Gives false where the owner refuses the text and puts the old one back. */
    onChangeText?: (text: string) => unknown;
  };

/** A sign or point that its owner does not take stays in sight, so that no digit joins without it: 75.5 would be 755. */
function refusedOf(typed: string, held: string): string {
  const next = typed.startsWith(held) ? typed.charAt(held.length) : '';
  return /[.-]/.test(next) && !held.endsWith(next) ? next : '';
}

/** The owner has made the least that it takes of it. */
const isRaised = (typed: string, held: string) => Math.abs(Number(held)) > Math.abs(Number(typed));

/** Unless told otherwise it has a keyboard with minus and point, which the phones' number pads may lack. */
export function NumberField({ label, unit, style, onChangeText, value, ...input }: NumberFieldProps) {
  const [focus, listeners] = useFocus(input);
  const [field, isFresh] = [useRef<TextInput>(null), useRef(false)];
  /** Since the field was entered. An object, for the same text may be refused twice. */
  const [typed, setTyped] = useState<{ text: string }>();
  // A field may show another text once it has the focus, or its device may have told a new one: that is old text too, and
  // so is what its owner has put in place of the typed one. The next key replaces it.
  useEffect(() => {
    if (value && (isFresh.current || (typed && isRaised(typed.text, value)))) selectAll(field.current, value.length);
  }, [field, isFresh, typed, value]);
  return (
    <View style={[styles.box, styles.field, focus && !input.readOnly && styles.focus, style]}>
      <TextInput
        aria-label={label}
        keyboardType={numberKeyboard}
        returnKeyType="done"
        autoCorrect={false}
        selectTextOnFocus
        {...input}
        value={value !== undefined && typed ? value + refusedOf(typed.text, value) : value}
        onChangeText={
          onChangeText &&
          (entry => {
            const text = plainNumber(entry);
            isFresh.current = onChangeText(text) === false;
            setTyped({ text });
          })
        }
        onFocus={() => {
          isFresh.current = true;
          listeners.onFocus?.();
        }}
        onBlur={() => {
          isFresh.current = false;
          setTyped(undefined);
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
    borderColor: colors.rim,
    backgroundColor: colors.page,
  },
  field: { width: 104 },
  focus: { borderColor: colors.accent, backgroundColor: colors.card },
  value: { flexShrink: 1, fontSize: font.text, fontWeight: '600', fontVariant: ['tabular-nums'] },
  input: { flex: 1, minWidth: 0, height: '100%', textAlign: 'right' },
  readOnly: { color: colors.quiet },
  unit: { color: colors.quiet, fontSize: font.small },
});

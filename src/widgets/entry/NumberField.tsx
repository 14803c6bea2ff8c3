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

interface NumberBoxProps {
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
  ...touchProps
}: NumberBoxProps & { value: string | undefined; onPress?: () => void; disabled?: boolean; palette?: Palette }) => (
  <Touch
    {...touchProps}
    label={`${label} ${value}${unit ?? ''}`}
    hitSlop={4}
    style={[styles.box, { borderColor: palette.border, backgroundColor: palette.page }, style]}
  >
    <Text numberOfLines={1} style={[styles.value, { color: palette.text }]}>
      {value}
    </Text>
    {unit ? <Text style={[styles.unit, { color: palette.quiet }]}>{unit}</Text> : null}
  </Touch>
);

export type NumberFieldProps = NumberBoxProps &
  Omit<TextInputProps, 'style' | 'ref' | 'onChangeText'> & {
    /** Gives false where the owner refuses the text and puts the old one back. */
    onChangeText?: (text: string) => unknown;
  };

/** A sign or point that its owner does not take stays in sight, so that no digit joins without it: 75.5 would be 755. */
function refusedCharacter(typedText: string, currentText: string): string {
  const nextCharacter = typedText.startsWith(currentText) ? typedText.charAt(currentText.length) : '';
  return /[.-]/.test(nextCharacter) && !currentText.endsWith(nextCharacter) ? nextCharacter : '';
}

/** The owner has made the least that it takes of it. */
const wasRaisedToMin = (typedText: string, currentText: string) =>
  Math.abs(Number(currentText)) > Math.abs(Number(typedText));

/** Unless told otherwise it has a keyboard with minus and point, which the phones' number pads may lack. */
export function NumberField({ label, unit, style, onChangeText, value, ...inputProps }: NumberFieldProps) {
  const [isFocused, focusListeners] = useFocus(inputProps);
  const [inputRef, isReplacedByNextKey] = [useRef<TextInput>(null), useRef(false)];
  /** Since the field was entered. An object, for the same text may be refused twice. */
  const [lastTyped, setLastTyped] = useState<{ text: string }>();
  // A field may show another text once it has the focus, or its device may have told a new one: that is old text too, and
  // so is what its owner has put in place of the typed one. The next key replaces it.
  useEffect(() => {
    if (value && (isReplacedByNextKey.current || (lastTyped && wasRaisedToMin(lastTyped.text, value))))
      selectAll(inputRef.current, value.length);
  }, [inputRef, isReplacedByNextKey, lastTyped, value]);
  return (
    <View style={[styles.box, styles.field, isFocused && !inputProps.readOnly && styles.focus, style]}>
      <TextInput
        aria-label={label}
        keyboardType={numberKeyboard}
        returnKeyType="done"
        autoCorrect={false}
        selectTextOnFocus
        {...inputProps}
        value={value !== undefined && lastTyped ? value + refusedCharacter(lastTyped.text, value) : value}
        onChangeText={
          onChangeText &&
          (newText => {
            const text = plainNumber(newText);
            isReplacedByNextKey.current = onChangeText(text) === false;
            setLastTyped({ text });
          })
        }
        onFocus={() => {
          isReplacedByNextKey.current = true;
          focusListeners.onFocus?.();
        }}
        onBlur={() => {
          isReplacedByNextKey.current = false;
          setLastTyped(undefined);
          focusListeners.onBlur?.();
        }}
        ref={inputRef}
        style={[styles.value, styles.input, inputProps.readOnly && styles.readOnly]}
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
    borderColor: colors.border,
    backgroundColor: colors.page,
  },
  field: { width: 104 },
  focus: { borderColor: colors.accent, backgroundColor: colors.card },
  value: { flexShrink: 1, fontSize: font.text, fontWeight: '600', fontVariant: ['tabular-nums'] },
  input: { flex: 1, minWidth: 0, height: '100%', textAlign: 'right' },
  readOnly: { color: colors.quiet },
  unit: { color: colors.quiet, fontSize: font.small },
});

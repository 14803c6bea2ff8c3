/**
 * Two kinds of box that show a number with its unit, and look alike. A tap on a `ValueBox` opens a keypad or a
 * dialog. In a `NumberField`, the user types the number.
 */
import { useEffect, useRef, useState } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { numberKeyboard, selectAll } from '../../platform/input/keyboard';
import type { Palette } from '../palettes';
import { Text, TextInput, type TextInputProps } from '../Text';
import { colors, font } from '../theme';
import { Touch } from '../Touch';
import { useFocus } from './useFocus';
import { normalizeNumberText } from './normalizeNumberText';

interface NumberBoxProps {
  /** Read by screen readers. */
  label: string;
  unit?: string;
  style?: StyleProp<ViewStyle>;
  testID?: string;
}

/** Shows a value that is edited in a keypad or dialog, which `onPress` opens. Shows "--" while the value is unknown. */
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
    /** Returns false to reject the text. It must then set `value` back to the old text. */
    onChangeText?: (text: string) => unknown;
  };

/**
 * Returns the point or minus that the user has typed but `onChangeText` has not accepted, or an empty text. The field
 * keeps showing this character. Otherwise, somebody who types 75.5 into a field for whole numbers would get 755.
 */
function findRejectedCharacter(typedText: string, currentText: string): string {
  if (!typedText.startsWith(currentText)) return '';
  const nextCharacter = typedText.charAt(currentText.length);
  const isPointOrMinus = nextCharacter === '.' || nextCharacter === '-';
  const isRepeated = currentText.endsWith(nextCharacter);
  return isPointOrMinus && !isRepeated ? nextCharacter : '';
}

/**
 * Whether the typed number was too small, and `onChangeText` has replaced it by the smallest number that it accepts.
 */
const wasRaisedToMin = (typedText: string, currentText: string) =>
  typedText !== '' && Math.abs(Number(currentText)) > Math.abs(Number(typedText));

/**
 * A text input for a number. By default, it opens a keyboard with minus and point, because the number pads of some
 * phones don't have them.
 */
export function NumberField({ label, unit, style, onChangeText, value, ...inputProps }: NumberFieldProps) {
  const [isFocused, focusListeners] = useFocus(inputProps);
  const inputRef = useRef<TextInput>(null);
  const isReplacedByNextKey = useRef(false);
  /**
   * What the user has typed since the field got the focus. It is an object, so that the effect below also runs when the
   * same text is rejected twice.
   */
  const [lastTyped, setLastTyped] = useState<{ text: string }>();
  // Selects the text, so that the next key replaces it. `selectTextOnFocus` isn't enough, because the text can change
  // while the field has the focus: the device reports a new value, or `onChangeText` rejects or corrects what was
  // typed.
  useEffect(() => {
    if (!value) return;
    const wasCorrected = lastTyped !== undefined && wasRaisedToMin(lastTyped.text, value);
    if (isReplacedByNextKey.current || wasCorrected) selectAll(inputRef.current, value.length);
  }, [lastTyped, value]);
  const shownText = value !== undefined && lastTyped ? value + findRejectedCharacter(lastTyped.text, value) : value;
  const handleChangeText = (newText: string) => {
    const text = normalizeNumberText(newText);
    const isRejected = onChangeText?.(text) === false;
    isReplacedByNextKey.current = isRejected;
    setLastTyped({ text });
  };
  return (
    <View style={[styles.box, styles.field, isFocused && !inputProps.readOnly && styles.focus, style]}>
      <TextInput
        aria-label={label}
        keyboardType={numberKeyboard}
        returnKeyType="done"
        autoCorrect={false}
        selectTextOnFocus
        {...inputProps}
        value={shownText}
        onChangeText={onChangeText && handleChangeText}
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

/**
 * The app's text and text input. They ignore the font size set on the phone, because larger text wouldn't fit the
 * layouts.
 */
import type { Ref } from 'react';
import {
  Text as PlainText,
  TextInput as PlainTextInput,
  type TextInputInstance,
  type TextInputProps as PlainTextInputProps,
  type TextProps,
  StyleSheet,
} from 'react-native';

import { useFocusListeners, type FocusListeners } from '../platform/input/keyboard';
import { useMaxLength } from './entry/useMaxLength';
import { colors, font } from './theme';

export const Text = ({ style, ...rest }: TextProps) => (
  <PlainText allowFontScaling={false} style={[styles.text, style]} {...rest} />
);

export type TextInput = TextInputInstance;
export type TextInputProps = Omit<PlainTextInputProps, keyof FocusListeners> &
  FocusListeners & { ref?: Ref<TextInputInstance> };
export const TextInput = ({ style, ref, onFocus, onBlur, ...rest }: TextInputProps) => (
  <PlainTextInput
    ref={ref}
    allowFontScaling={false}
    placeholderTextColor={colors.quiet}
    selectionColor={colors.accent}
    style={[styles.text, styles.input, style]}
    {...rest}
    {...useMaxLength(rest)}
    {...useFocusListeners({
      onFocus,
      onBlur,
      autoFocus: rest.autoFocus,
      selectTextOnFocus: rest.selectTextOnFocus,
    })}
  />
);

const styles = StyleSheet.create({
  // Without `minWidth`, browsers keep a text in a row at least as wide as its longest word, which can push other
  // elements out of the row. Phones don't.
  text: { color: colors.text, fontSize: font.text, minWidth: 0 },
  // Hides the browser's focus ring, because the frame around the input shows the focus.
  input: { outlineStyle: 'solid', outlineWidth: 0, padding: 0 },
});

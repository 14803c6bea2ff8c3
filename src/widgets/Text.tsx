/** Text and text fields as the whole app uses them: the phone's font scaling is off, so that nothing breaks out of its place. */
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
    {...useFocusListeners({ onFocus, onBlur, selectTextOnFocus: rest.selectTextOnFocus })}
  />
);

const styles = StyleSheet.create({
  // In a row, browsers keep a text as wide as its longest word. Phones don't, so what stands beside it keeps its place.
  text: { color: colors.text, fontSize: font.text, minWidth: 0 },
  // The browser's own focus ring would lie around the bare field; the field's frame shows the focus.
  input: { outlineStyle: 'solid', outlineWidth: 0, padding: 0 },
});

/** Limits the length of a text that the user types. */
import { useState } from 'react';
import type { TextInputProps } from 'react-native';

import { countsComposition } from '../../platform/input/countsComposition';
import { I18n } from '../../shell/i18n';

/** One character as the user sees it: a flag, or any other character with its accents, skin tone or joined emoji. */
const visibleCharacter =
  /[\u{1f1e6}-\u{1f1ff}]{2}|.(?:\u200d.|[\u0300-\u036f\u20e3\ufe00-\ufe0f]|[\u{1f3fb}-\u{1f3ff}]|[\u{e0020}-\u{e007f}])*/gsu;

/** Shortens a text to `maxLength`, without cutting a character or an emoji in two. */
export function shortenText(text: string, maxLength: number): string {
  let shortText = '';
  for (const character of text.match(visibleCharacter) ?? []) {
    if (shortText.length + character.length > maxLength) break;
    shortText += character;
  }
  return shortText;
}

/** Whether the user may be writing Chinese. If not, the `maxLength` of the text input works as usual. */
const isChineseExpected = (text = '') => I18n.locale === 'zh' || /[\u3400-\u9fff]/.test(text);

/**
 * Returns props that replace the `maxLength` of a text input for users who write Chinese on an iPhone. There, it would
 * also count the Latin letters that are in the input until the user has chosen a character.
 *
 * With these props, the input accepts any length, and only `onChangeText` gets the shortened text. The input shows the
 * shortened text too as soon as no letters are left, or when the user has finished typing. Inputs with a keyboard for
 * numbers or addresses don't need this.
 */
export function useMaxLength(props: TextInputProps): TextInputProps {
  const { maxLength, value, keyboardType, inputMode, onChangeText, onEndEditing } = props;
  /** What the user has typed, if it is too long and may end with an unfinished character. */
  const [longText, setLongText] = useState<string>();
  if (maxLength === undefined || !countsComposition) return {};
  const canTypeChinese = !keyboardType && !inputMode && isChineseExpected(value);
  if (!canTypeChinese) return {};
  const isShortened = longText !== undefined && value === shortenText(longText, maxLength);
  return {
    maxLength: undefined,
    value: isShortened ? longText : value,
    onChangeText(text) {
      const mayBeUnfinished = /[a-z]/i.test(text);
      setLongText(text.length > maxLength && mayBeUnfinished ? text : undefined);
      onChangeText?.(shortenText(text, maxLength));
    },
    onEndEditing(event) {
      setLongText(undefined);
      onEndEditing?.(event);
    },
  };
}

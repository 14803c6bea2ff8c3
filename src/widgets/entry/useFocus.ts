import { useState } from 'react';
import type { TextInputProps } from 'react-native';

type Listeners = Pick<TextInputProps, 'onFocus' | 'onBlur'>;

/** Whether a field is typed in, for its frame to show, and the listeners for its input. Its owner's own still hear. */
export function useFocus({ onFocus, onBlur }: Listeners): [boolean, Listeners] {
  const [focus, setFocus] = useState(false);
  return [
    focus,
    {
      onFocus(event) {
        setFocus(true);
        onFocus?.(event);
      },
      onBlur(event) {
        setFocus(false);
        onBlur?.(event);
      },
    },
  ];
}

import { useState } from 'react';

import type { FocusListeners } from '../../platform/input/keyboard';

/**
 * Returns whether a text input has the focus, and the listeners to pass to the input. They also call the given
 * listeners.
 */
export function useFocus({ onFocus, onBlur }: FocusListeners): [boolean, FocusListeners] {
  const [isFocused, setIsFocused] = useState(false);
  return [
    isFocused,
    {
      onFocus() {
        setIsFocused(true);
        onFocus?.();
      },
      onBlur() {
        setIsFocused(false);
        onBlur?.();
      },
    },
  ];
}

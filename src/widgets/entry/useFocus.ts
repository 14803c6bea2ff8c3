import { useState } from 'react';

import type { FocusListeners } from '../../platform/input/keyboard';

/** Whether a field is typed in, for its frame to show, and the listeners for its input. Its owner's own still hear. */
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

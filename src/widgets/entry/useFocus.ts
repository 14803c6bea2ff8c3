import { useState } from 'react';

import type { Visits } from '../../platform/input/keyboard';

/** Whether a field is typed in, for its frame to show, and the listeners for its input. Its owner's own still hear. */
export function useFocus({ onFocus, onBlur }: Visits): [boolean, Visits] {
  const [focus, setFocus] = useState(false);
  return [
    focus,
    {
      onFocus() {
        setFocus(true);
        onFocus?.();
      },
      onBlur() {
        setFocus(false);
        onBlur?.();
      },
    },
  ];
}

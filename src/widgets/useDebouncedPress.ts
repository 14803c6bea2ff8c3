/** For a button that gives an order: two quick taps on it are meant as one, and nobody orders again what is under way. */
import { useRef, useState } from 'react';

import { doubleTapTime, swallowSecondTap } from './overlay/shield';

/** What `order` gives is waited for when it is a promise. */
export function useDebouncedPress(
  action: (() => unknown) | undefined,
  debounce = doubleTapTime,
): { busy: boolean; press: () => void } {
  const [busy, setBusy] = useState(false);
  const lastPressAt = useRef(-Infinity);
  const press = () => {
    const now = performance.now();
    // A held key comes past the shield.
    if (busy || now - lastPressAt.current < debounce) return;
    lastPressAt.current = now;
    swallowSecondTap(debounce);
    const result = action?.();
    if (!(result instanceof Promise)) return;
    setBusy(true);
    void result.finally(() => setBusy(false));
  };
  return { busy, press };
}

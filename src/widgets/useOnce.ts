/** For a button that gives an order: two quick taps on it are meant as one, and nobody orders again what is under way. */
import { useRef, useState } from 'react';

import { doubleTap, swallowSecondTap } from './overlay/shield';

/** What `order` gives is waited for when it is a promise. */
export function useOnce(order: (() => unknown) | undefined, apart = doubleTap): { busy: boolean; press: () => void } {
  const [busy, setBusy] = useState(false);
  const last = useRef(-Infinity);
  const press = () => {
    const now = performance.now();
    // A held key comes past the shield.
    if (busy || now - last.current < apart) return;
    last.current = now;
    swallowSecondTap(apart);
    const done = order?.();
    if (!(done instanceof Promise)) return;
    setBusy(true);
    void done.finally(() => setBusy(false));
  };
  return { busy, press };
}

/**
 * For buttons that start an action: a double tap counts as one tap, and taps are ignored while the action is running.
 */
import { useRef, useState } from 'react';

import { doubleTapTime, ignoreSecondTap } from './overlay/shield';

/**
 * If `action` returns a promise, `busy` is true and `press` does nothing until the promise settles. `minTapInterval`
 * is the time in ms within which a second tap is ignored.
 */
export function useDoubleTapGuard(
  action: (() => unknown) | undefined,
  minTapInterval = doubleTapTime,
): { busy: boolean; press: () => void } {
  const [busy, setBusy] = useState(false);
  const lastPressAt = useRef(-Infinity);
  const press = () => {
    const now = performance.now();
    // This also stops a key that is held down. `ignoreSecondTap` stops only touches.
    const isRepeated = now - lastPressAt.current < minTapInterval;
    if (busy || isRepeated) return;
    lastPressAt.current = now;
    ignoreSecondTap(minTapInterval);
    const result = action?.();
    if (!(result instanceof Promise)) return;
    setBusy(true);
    void result.finally(() => setBusy(false));
  };
  return { busy, press };
}

import { useEffect, useState } from 'react';

import { keyboard } from '../platform/input/keyboard';

/** Returns whether the phone's keyboard is open. A bar at the bottom of a page hides meanwhile, to leave more space. */
export function useKeyboardShown(): boolean {
  const [isShown, setIsShown] = useState(false);
  useEffect(() => keyboard.onVisibilityChange(shown => setIsShown(shown)), []);
  return isShown;
}

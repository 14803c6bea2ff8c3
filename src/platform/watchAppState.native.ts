/** Tells when the app comes into sight or leaves it, and when it gets the user's hands or loses them, some changes twice. */
import { AppState } from 'react-native';

import type { watchAppState as inBrowser } from './watchAppState';

export const watchAppState = ((onVisibilityChange, onFocusChange) => {
  // Below a notice or a call an iPhone's app is "inactive": in sight, and its timers run.
  AppState.addEventListener('change', state => {
    onVisibilityChange(state !== 'background');
    onFocusChange(state === 'active');
  });
  // Only Android tells these: also the way to the home screen begins with them.
  AppState.addEventListener('blur', () => onFocusChange(false));
  AppState.addEventListener('focus', () => onFocusChange(true));
}) satisfies typeof inBrowser;

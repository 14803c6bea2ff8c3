/**
 * Calls `onVisibilityChange` when the app goes to the background or returns, and `onFocusChange` when it loses or gets
 * the focus. Some changes are reported twice.
 */
import { AppState } from 'react-native';

import type { watchAppState as inBrowser } from './watchAppState';

export const watchAppState = ((onVisibilityChange, onFocusChange) => {
  // Below a call or a system dialog, an iPhone's app is "inactive": still visible, with running timers.
  AppState.addEventListener('change', state => {
    onVisibilityChange(state !== 'background');
    onFocusChange(state === 'active');
  });
  // Only Android emits these two events. A switch to the home screen also starts with "blur".
  AppState.addEventListener('blur', () => onFocusChange(false));
  AppState.addEventListener('focus', () => onFocusChange(true));
}) satisfies typeof inBrowser;

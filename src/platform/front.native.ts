/** Tells when the app comes into sight or leaves it, and when it gets the user's hands or loses them, some changes twice. */
import { AppState } from 'react-native';

import type { watchFront as inBrowser } from './front';

export const watchFront = ((inSight, focused) => {
  // Below a notice or a call an iPhone's app is "inactive": in sight, and its timers run.
  AppState.addEventListener('change', state => {
    inSight(state !== 'background');
    focused(state === 'active');
  });
  // Only Android tells these: also the way to the home screen begins with them.
  AppState.addEventListener('blur', () => focused(false));
  AppState.addEventListener('focus', () => focused(true));
}) satisfies typeof inBrowser;

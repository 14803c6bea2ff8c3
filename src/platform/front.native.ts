/** Tells when the app comes to the front or leaves it, some changes twice. */
import { AppState } from 'react-native';

import type { watchFront as inBrowser } from './front';

export const watchFront = (tell => {
  AppState.addEventListener('change', state => tell(state === 'active'));
  // Only Android tells these: also the way to the home screen begins with them.
  AppState.addEventListener('blur', () => tell(false));
  AppState.addEventListener('focus', () => tell(true));
}) satisfies typeof inBrowser;

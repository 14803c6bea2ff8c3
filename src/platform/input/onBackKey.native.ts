/** Handles the phone's back key. */
import { BackHandler } from 'react-native';

import type { OnBackKey } from './onBackKey';

export const onBackKey = (handler => {
  // If no handler returns true, Android carries out its default back action, which can close the
  // app.
  const subscription = BackHandler.addEventListener('hardwareBackPress', handler);
  return () => subscription.remove();
}) satisfies OnBackKey;

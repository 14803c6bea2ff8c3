/** The phone's back key. */
import { BackHandler } from 'react-native';

import type { BackKey } from './backKey';

/**
 * React Native asks the newest handler first, and one that returns true stops the older ones.
 */
export const onBackKey = (handler => {
  const subscription = BackHandler.addEventListener('hardwareBackPress', handler);
  return () => subscription.remove();
}) satisfies BackKey;

/** Whether the app can get the phone's position. */
import { getForegroundPermissionsAsync, hasServicesEnabledAsync } from 'expo-location';

import type { Position } from './position';

export const position = {
  async isAvailable() {
    try {
      return (await getForegroundPermissionsAsync()).granted && (await hasServicesEnabledAsync());
    } catch {
      return false;
    }
  },
} satisfies Position;

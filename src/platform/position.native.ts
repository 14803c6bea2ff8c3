/** Whether the phone knows where it is. */
import { getForegroundPermissionsAsync, hasServicesEnabledAsync } from 'expo-location';

import type { Position } from './position';

export const position = {
  async available() {
    try {
      return (await getForegroundPermissionsAsync()).granted && (await hasServicesEnabledAsync());
    } catch {
      return false;
    }
  },
} satisfies Position;

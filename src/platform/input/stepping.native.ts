/** What a view needs so that its value can be changed without a finger: a phone's screen reader steps. */
import type { ViewProps } from 'react-native';

import type { Stepping } from './stepping';

export const stepping = ((stepped, settled): ViewProps => ({
  accessibilityActions: [{ name: 'increment' }, { name: 'decrement' }],
  onAccessibilityAction({ nativeEvent }) {
    stepped(nativeEvent.actionName === 'increment' ? 1 : -1);
    settled?.();
  },
})) satisfies Stepping;

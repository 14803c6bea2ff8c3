/** What a view needs to follow a finger sideways. A phone does that by itself; its screen reader steps. */
import type { ViewProps } from 'react-native';

import type { Sideways } from './sideways';

export const sideways = {
  style: undefined,
  upright: undefined,
  props: (_cancelled, stepped): ViewProps => ({
    accessibilityActions: [{ name: 'increment' }, { name: 'decrement' }],
    onAccessibilityAction: ({ nativeEvent }) => stepped(nativeEvent.actionName === 'increment' ? 1 : -1),
  }),
} satisfies Sideways;

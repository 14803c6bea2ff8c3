/** What a view needs so that its value can be changed without a finger: a phone's screen reader steps. */
import type { ViewProps } from 'react-native';

import type { StepProps } from './stepProps';

export const stepProps = ((onStep, onStepEnd): ViewProps => ({
  accessibilityActions: [{ name: 'increment' }, { name: 'decrement' }],
  onAccessibilityAction({ nativeEvent }) {
    onStep(nativeEvent.actionName === 'increment' ? 1 : -1);
    onStepEnd?.();
  },
})) satisfies StepProps;

/** Props for changing a value in steps. On a phone, a screen reader does this. */
import type { ViewProps } from 'react-native';

import type { StepProps } from './stepProps';

export const stepProps = ((onStep, onStepEnd): ViewProps => ({
  accessibilityActions: [{ name: 'increment' }, { name: 'decrement' }],
  onAccessibilityAction({ nativeEvent }) {
    onStep(nativeEvent.actionName === 'increment' ? 1 : -1);
    onStepEnd?.();
  },
})) satisfies StepProps;

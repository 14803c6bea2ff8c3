/** Props for changing a value in steps. On a phone, a screen reader does this. */
import type { ViewProps } from 'react-native';

import type { StepProps } from './stepProps';

export const stepProps = ((onStep, onStepEnd): ViewProps => ({
  accessible: true,
  // iPhones don't know the role "slider", and `role` would replace `accessibilityRole`. Without "adjustable", VoiceOver
  // doesn't change the value when the user swipes up or down.
  role: undefined,
  accessibilityRole: 'adjustable',
  accessibilityActions: [{ name: 'increment' }, { name: 'decrement' }],
  onAccessibilityAction({ nativeEvent }) {
    onStep(nativeEvent.actionName === 'increment' ? 1 : -1);
    onStepEnd?.();
  },
})) satisfies StepProps;

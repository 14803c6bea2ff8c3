/**
 * Props for a view whose value can be changed in steps, with the arrow keys or, on a phone, with a screen reader. They
 * include the role, so spread them after other roles. While a key is held, `onStep` repeats. `onStepEnd` runs when it
 * is released.
 */
export type StepProps = (onStep: (direction: -1 | 1) => void, onStepEnd?: () => void) => object;

const arrowDirections: Record<string, -1 | 1 | undefined> = { ArrowLeft: -1, ArrowDown: -1, ArrowRight: 1, ArrowUp: 1 };

export const stepProps: StepProps = (onStep, onStepEnd) => ({
  role: 'slider',
  tabIndex: 0,
  onKeyDown(event: KeyboardEvent) {
    const direction = arrowDirections[event.key];
    if (!direction) return;
    event.preventDefault();
    onStep(direction);
  },
  onKeyUp({ key }: KeyboardEvent) {
    if (arrowDirections[key]) onStepEnd?.();
  },
  // Without the focus, the view doesn't get the `keyup` event.
  onBlur: onStepEnd,
});

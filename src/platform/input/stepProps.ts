/**
 * What a view needs so that its value can be changed without a finger, step by step. A held key goes on stepping: the value
 * is `settled` when it comes up.
 */
export type StepProps = (onStep: (direction: -1 | 1) => void, onStepEnd?: () => void) => object;

const arrowDirections: Record<string, -1 | 1 | undefined> = { ArrowLeft: -1, ArrowDown: -1, ArrowRight: 1, ArrowUp: 1 };

export const stepProps: StepProps = (onStep, onStepEnd) => ({
  tabIndex: 0,
  onKeyDown(event: KeyboardEvent) {
    const direction = arrowDirections[event.key];
    if (!direction) return;
    event.preventDefault();
    onStep(direction);
  },
  onKeyUp: ({ key }: KeyboardEvent) => arrowDirections[key] && onStepEnd?.(),
  // The key comes up elsewhere.
  onBlur: onStepEnd,
});

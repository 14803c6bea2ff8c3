/** The value that a slider shows: during a touch the value under the finger, and otherwise the `value` prop. */
import { useEffectEvent, useLayoutEffect, useRef, useState } from 'react';

import { stepProps } from '../../platform/input/stepProps';
import type { TouchEndReason } from '../TouchArea';
import { snapToStep, type SliderScale, fractionOfRange } from './sliderScale';

export interface SliderValueProps extends Partial<SliderScale> {
  /** The name of the slider for screen readers. */
  label: string;
  /** Without it, the slider stores the value itself, beginning with `defaultValue`. */
  value?: number;
  defaultValue?: number;
  disabled?: boolean;
  /** Runs at the start of a touch, with the value shown before it. */
  onSlidingStart?: (value: number) => void;
  /** Runs at every move, even if the value stays the same. */
  onValueChange?: (value: number) => void;
  /** Runs when the user releases the slider after moving it. */
  onSlidingComplete?: (value: number) => void;
  /**
   * Runs when a touch ends without a selected value: the finger was lifted without moving, the page took over the touch
   * to scroll, or the slider was removed.
   */
  onSlidingCancel?: () => void;
  testID?: string;
}

/** What the user has done with the slider since the start of a touch or a key press. */
interface SlideState {
  valueBefore: number;
  currentValue: number;
  hasMoved?: boolean;
  /** Whether the user moves the slider with a key, not with a finger. */
  isByKey?: boolean;
}

const disabledProps = {
  'aria-disabled': true,
  pointerEvents: 'none',
  onKeyDown: undefined,
  onAccessibilityAction: undefined,
} as const;

/**
 * Handles everything that all sliders have in common. Pass the returned `touchAreaProps` to the slider's `TouchArea`.
 * The slider itself converts the positions of a touch into values, and passes these to `moveTo`.
 */
export function useSliderValue({
  label,
  value: controlledValue,
  defaultValue = 0,
  disabled,
  minimumValue = 0,
  maximumValue = 1,
  step = 0,
  ...callbacks
}: SliderValueProps) {
  const scale = { minimumValue, maximumValue, step };
  const [uncontrolledValue, setUncontrolledValue] = useState(defaultValue);
  const value = controlledValue ?? uncontrolledValue;
  const [heldValue, setHeldValue] = useState<number>();
  /**
   * `undefined` while the user doesn't move the slider. This is a ref, because the release can come before the last
   * move is rendered.
   */
  const slide = useRef<SlideState>(undefined);

  const startSliding = () => {
    slide.current = { valueBefore: value, currentValue: value };
    setHeldValue(value);
    callbacks.onSlidingStart?.(value);
  };
  /** Moves the slider to a value. Without a value, the slider stays where it is. */
  const moveTo = (newValue: number | undefined) => {
    if (!slide.current) return;
    const nextValue = newValue ?? slide.current.currentValue;
    slide.current.currentValue = nextValue;
    slide.current.hasMoved = true;
    setHeldValue(nextValue);
    callbacks.onValueChange?.(nextValue);
  };
  /**
   * Moves the slider back after a canceled touch. If the parent has stored the last move in `value`, the slider goes
   * back to the value from before the touch. Otherwise, `value` is still the old value or a newer one from a report.
   */
  const restoreValue = ({ valueBefore, currentValue }: SlideState) => {
    const restoredValue = Object.is(value, currentValue) ? valueBefore : value;
    if (!Object.is(restoredValue, currentValue)) moveTo(restoredValue);
  };
  const endSliding = (reason: TouchEndReason = 'lifted') => {
    if (!slide.current) return;
    const isCanceled = reason !== 'lifted';
    if (isCanceled) restoreValue(slide.current);
    // Read after `restoreValue`, which changes the current value.
    const { currentValue, hasMoved } = slide.current;
    slide.current = undefined;
    setHeldValue(undefined);
    setUncontrolledValue(currentValue);
    const hasSelected = hasMoved && !isCanceled;
    if (hasSelected) callbacks.onSlidingComplete?.(currentValue);
    else callbacks.onSlidingCancel?.();
  };
  /** Moves the slider by some steps, because of an arrow key or a screen reader. */
  const stepBy = (steps: number) => {
    if (!slide.current) {
      startSliding();
      slide.current = { valueBefore: value, currentValue: value, isByKey: true };
    }
    const { currentValue, isByKey } = slide.current;
    // Keys have no effect while a finger moves the slider.
    if (!isByKey) return;
    // A very small step would need too many key presses.
    const stepSize = Math.max(step, (maximumValue - minimumValue) / 100);
    moveTo(snapToStep(currentValue + steps * stepSize, scale));
  };
  const endKeyInput = () => {
    if (slide.current?.isByKey) endSliding();
  };
  const handleUnmount = useEffectEvent(() => endSliding('unmounted'));
  useLayoutEffect(() => () => handleUnmount(), []);

  const shownValue = heldValue ?? value;
  const fraction = fractionOfRange(shownValue, scale);
  const touchAreaProps = {
    // oxlint-disable-next-line react/refs -- a handler, called later
    ...stepProps(stepBy, endKeyInput),
    'aria-label': label,
    // These values are in percent, because phones accept only whole numbers here.
    'aria-valuemin': 0,
    'aria-valuemax': 100,
    'aria-valuenow': Math.round(fraction * 100),
    'aria-valuetext': String(shownValue),
    onEnd: endSliding,
    testID: callbacks.testID,
    ...(disabled && disabledProps),
  };
  return { scale, fraction, startSliding, isHeld: () => slide.current !== undefined, moveTo, touchAreaProps };
}

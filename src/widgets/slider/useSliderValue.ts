/** The value under a slider's finger, from the touch to the release; at all other times it is its owner's. */
import { useEffectEvent, useLayoutEffect, useRef, useState } from 'react';

import { stepProps } from '../../platform/input/stepProps';
import type { TouchEndReason } from '../TouchArea';
import { snapToStep, type SliderScale, fractionOfRange } from './sliderScale';

export interface SliderValueProps extends Partial<SliderScale> {
  /** What a screen reader calls it. */
  label: string;
  /** Without it the slider keeps the value itself. */
  value?: number;
  /** What it begins with then. */
  defaultValue?: number;
  /** No finger and no key moves it. */
  disabled?: boolean;
  /** With the value shown before the touch. */
  onSlidingStart?: (value: number) => void;
  /** At every move, also one that changes nothing. */
  onValueChange?: (value: number) => void;
  /** The user has let go of a value that they have chosen. */
  onSlidingComplete?: (value: number) => void;
  /**
   * Nothing was chosen, and the value is what it was before the touch: the page has taken the finger for scrolling, the
   * slider has gone from under it, or it was lifted without a move.
   */
  onSlidingCancel?: () => void;
  testID?: string;
}

/** The value before it, and the one under the finger. */
interface SlideState {
  valueBefore: number;
  currentValue: number;
  hasMoved?: boolean;
  /** A key holds it, and no finger. */
  isByKey?: boolean;
}

const disabledProps = {
  'aria-disabled': true,
  pointerEvents: 'none',
  onKeyDown: undefined,
  onAccessibilityAction: undefined,
} as const;

/** `finger` goes to the slider's `FingerArea`, whose moves the slider turns into values for `moveTo`. */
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
  /** For a release that comes before the last move has been drawn. */
  const slide = useRef<SlideState>(undefined);

  const startSliding = () => {
    slide.current = { valueBefore: value, currentValue: value };
    setHeldValue(value);
    callbacks.onSlidingStart?.(value);
  };
  /** Without a value it stays where it is. */
  const moveTo = (newValue: number | undefined) => {
    if (!slide.current) return;
    const nextValue = (slide.current.currentValue = newValue ?? slide.current.currentValue);
    slide.current.hasMoved = true;
    setHeldValue(nextValue);
    callbacks.onValueChange?.(nextValue);
  };
  /** To the value before the touch, or to what has been reported since: not every owner takes the moves over. */
  const restoreValue = ({ valueBefore, currentValue }: SlideState) => {
    const restoredValue = Object.is(value, currentValue) ? valueBefore : value;
    if (!Object.is(restoredValue, currentValue)) moveTo(restoredValue);
  };
  const endSliding = (reason: TouchEndReason = 'lifted') => {
    if (!slide.current) return;
    if (reason !== 'lifted') restoreValue(slide.current);
    const { currentValue, hasMoved } = slide.current;
    slide.current = undefined;
    setHeldValue(undefined);
    setUncontrolledValue(currentValue);
    if (reason === 'lifted' && hasMoved) callbacks.onSlidingComplete?.(currentValue);
    else callbacks.onSlidingCancel?.();
  };
  const stepBy = (steps: number) => {
    if (!slide.current) {
      startSliding();
      slide.current = { valueBefore: value, currentValue: value, isByKey: true };
    }
    const { currentValue, isByKey } = slide.current;
    if (isByKey) moveTo(snapToStep(currentValue + steps * Math.max(step, (maximumValue - minimumValue) / 100), scale));
  };
  const endKeyInput = () => slide.current?.isByKey && endSliding();
  const handleUnmount = useEffectEvent(() => endSliding('gone'));
  useLayoutEffect(() => () => handleUnmount(), []);

  const shownValue = heldValue ?? value;
  const fraction = fractionOfRange(shownValue, scale);
  const touchAreaProps = {
    // oxlint-disable-next-line react/refs -- a handler, called later
    ...stepProps(stepBy, endKeyInput),
    role: 'slider' as const,
    'aria-label': label,
    // Phones take only whole numbers for the range and the place in it.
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

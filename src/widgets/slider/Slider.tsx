/** A slider that jumps to the finger, and stays where it was left until its owner's value changes. */
import { useLayoutEffect, useRef, useState } from 'react';

import { sideways } from '../../platform/input/sideways';
import { FingerArea } from '../FingerArea';
import { thumbWidth, valueAt } from './sliderScale';
import { Track, type TrackProps } from './Track';
import { useHeldValue } from './useHeldValue';

export interface SliderProps extends Pick<TrackProps, 'bare' | 'disabled'> {
  label: string;
  value: number;
  min?: number;
  max: number;
  step?: number;
  /** When the finger comes down on it. */
  onStart?: () => void;
  /** At every move that changes the value. */
  onChange: (value: number) => void;
  /** When the finger leaves it. */
  onRelease: (value: number) => void;
  testID?: string;
}

const locked = {
  'aria-disabled': true,
  pointerEvents: 'none',
  onKeyDown: undefined,
  onAccessibilityAction: undefined,
} as const;

export function Slider({ label, value, min = 0, max, step = 1, disabled, bare, testID, ...owner }: SliderProps) {
  const [left, setLeft] = useState<{ at: number; insteadOf: number }>();
  if (left && !Object.is(left.insteadOf, value)) setLeft(undefined);
  // Disappearing ends the touch, which would send a value that nobody has settled on.
  const shown = useRef(false);
  useLayoutEffect(() => {
    shown.current = true;
    return () => void (shown.current = false);
  }, []);
  const told = useRef(value);
  const width = useRef(0);
  const { scale, share, moveTo, finger } = useHeldValue({
    label,
    value: left?.at ?? value,
    minimumValue: min,
    maximumValue: max,
    step,
    testID,
    onSlidingStart(from) {
      told.current = from;
      owner.onStart?.();
    },
    onValueChange(to) {
      if (to !== told.current) owner.onChange((told.current = to));
    },
    onSlidingComplete(at) {
      setLeft({ at, insteadOf: value });
      if (shown.current) owner.onRelease(at);
    },
  });
  const follow = ({ x }: { x: number }) =>
    moveTo(width.current ? valueAt(x - thumbWidth / 2, width.current, scale) : undefined);
  return (
    <Track share={share} bare={bare} disabled={disabled}>
      <FingerArea
        {...finger}
        onLayout={({ nativeEvent }) => (width.current = nativeEvent.layout.width)}
        onStart={at => {
          finger.onStart();
          follow(at);
        }}
        onMove={follow}
        onResponderTerminationRequest={() => false}
        style={sideways.style}
        {...(disabled && locked)}
      />
    </Track>
  );
}

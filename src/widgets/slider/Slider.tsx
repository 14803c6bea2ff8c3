/**
 * A slider that jumps to the finger, and stays where it was left until its owner's value changes. When the command that
 * its owner gives is lost, it goes back to where it stood.
 */
import { useRef, useState } from 'react';

import { ifLost } from '../../shell/links/early';
import { FingerArea } from '../FingerArea';
import { thumbWidth, valueAt } from './sliderScale';
import { Track, type TrackProps } from './Track';
import { type HeldValueProps, useHeldValue } from './useHeldValue';

export interface SliderProps extends HeldValueProps, Pick<TrackProps, 'bare' | 'disabled'> {
  maximumValue: number;
}

const locked = {
  'aria-disabled': true,
  pointerEvents: 'none',
  onKeyDown: undefined,
  onAccessibilityAction: undefined,
} as const;

/** Nothing happens before the finger has moved sideways or was lifted where it came down: it may be about to scroll. */
export function Slider({ value, step = 1, disabled, bare, ...owner }: SliderProps) {
  const [left, setLeft] = useState<{ at: number; insteadOf: number }>();
  if (left && !Object.is(left.insteadOf, value)) setLeft(undefined);
  const told = useRef(value);
  const before = useRef(value);
  const width = useRef(0);
  const { scale, share, start, isHeld, moveTo, finger } = useHeldValue({
    ...owner,
    value: left?.at ?? value,
    step,
    onSlidingStart(from) {
      told.current = before.current = from;
      owner.onSlidingStart?.(from);
    },
    onValueChange(to) {
      if (to !== told.current) owner.onValueChange?.((told.current = to));
    },
    onSlidingComplete(at) {
      const mine = { at, insteadOf: value };
      const from = before.current;
      setLeft(mine);
      ifLost(
        () => {
          setLeft(now => (now === mine ? undefined : now));
          if (isHeld()) return;
          owner.onValueChange?.(from);
          owner.onSlidingCancel?.();
        },
        () => owner.onSlidingComplete?.(at),
      );
    },
    onSlidingCancel: () => owner.onSlidingCancel?.(),
  });
  const follow = ({ x }: { x: number }) => {
    if (!isHeld()) start();
    moveTo(width.current ? valueAt(x - thumbWidth / 2, width.current, scale) : undefined);
  };
  return (
    <Track share={share} bare={bare} disabled={disabled}>
      <FingerArea
        {...finger}
        grip="waits"
        onLayout={({ nativeEvent }) => (width.current = nativeEvent.layout.width)}
        onMove={follow}
        onTap={follow}
        {...(disabled && locked)}
      />
    </Track>
  );
}

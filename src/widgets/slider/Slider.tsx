/**
 * A slider that jumps to the finger, and stays where it was left until its owner's value changes. When the command that
 * its owner gives is lost, it goes back to where it stood.
 */
import { useRef, useState } from 'react';

import { ifLost } from '../../shell/links/early';
import { FingerArea } from '../FingerArea';
import { thumbSize, valueAt } from './sliderScale';
import { type SliderLook, Track } from './Track';
import { type HeldValueProps, useHeldValue } from './useHeldValue';

export interface SliderProps extends HeldValueProps, SliderLook {
  maximumValue: number;
}

/** Nothing happens before the finger has moved sideways or was lifted where it came down: it may be about to scroll. */
export function Slider({ value, defaultValue, step = 1, ...owner }: SliderProps) {
  const { thumbWidth = thumbSize } = owner;
  const [left, setLeft] = useState<{ at: number; insteadOf: number | undefined }>();
  if (left && !Object.is(left.insteadOf, value)) setLeft(undefined);
  const shown = left?.at ?? value ?? defaultValue ?? 0;
  const told = useRef(shown);
  const before = useRef(shown);
  const width = useRef(0);
  const { scale, share, start, isHeld, moveTo, finger } = useHeldValue({
    ...owner,
    value: shown,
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
      // A slider that keeps its value itself has nobody to tell what it was.
      const instead = value === undefined ? { at: from, insteadOf: value } : undefined;
      setLeft(mine);
      ifLost(
        () => {
          setLeft(now => (now === mine ? instead : now));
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
    moveTo(width.current ? valueAt(x - thumbWidth / 2, width.current, scale, thumbWidth) : undefined);
  };
  return (
    <Track {...owner} share={share}>
      <FingerArea
        {...finger}
        grip="waits"
        onLayout={({ nativeEvent }) => (width.current = nativeEvent.layout.width)}
        onMove={follow}
        onTap={follow}
      />
    </Track>
  );
}

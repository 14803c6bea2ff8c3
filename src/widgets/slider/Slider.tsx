/**
 * A slider that jumps to the finger. Its owner takes each value over as it is chosen; when the command that the owner gives is
 * lost, it gets the value from before the touch.
 */
import { useLayoutEffect, useRef } from 'react';

import { ifLost } from '../../shell/links/early';
import { FingerArea } from '../FingerArea';
import { thumbSize, valueAt } from './sliderScale';
import { type SliderLook, Track } from './Track';
import { type HeldValueProps, useHeldValue } from './useHeldValue';

export interface SliderProps extends HeldValueProps, SliderLook {
  maximumValue: number;
}

/** Nothing happens before the finger has moved sideways or was lifted where it came down: it may be about to scroll. */
export function Slider({ step = 1, ...owner }: SliderProps) {
  const { value, thumbWidth = thumbSize } = owner;
  const before = useRef(0);
  /** What the owner has: a report may change that under the finger. */
  const told = useRef(0);
  useLayoutEffect(() => void (told.current = value ?? told.current), [value]);
  const width = useRef(0);
  const tell = (to: number) => to !== told.current && owner.onValueChange?.((told.current = to));
  const { scale, share, start, isHeld, moveTo, finger } = useHeldValue({
    ...owner,
    step,
    onSlidingStart(from) {
      told.current = before.current = from;
      owner.onSlidingStart?.(from);
    },
    onValueChange: tell,
    onSlidingComplete(at) {
      const from = before.current;
      tell(at);
      ifLost(
        () => {
          if (isHeld()) return;
          owner.onValueChange?.(from);
          owner.onSlidingCancel?.();
        },
        () => owner.onSlidingComplete?.(at),
      );
    },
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

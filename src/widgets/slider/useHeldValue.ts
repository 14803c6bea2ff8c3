/** The value under a slider's finger, from the touch to the release; at all other times it is its owner's. */
import { useRef, useState } from 'react';

import { sideways } from '../../platform/input/sideways';
import { onScale, type Scale, shareOf } from './sliderScale';

export interface HeldValueProps extends Partial<Scale> {
  /** What a screen reader calls it. */
  label: string;
  value: number;
  /** With the value shown before the touch. */
  onSlidingStart?: (value: number) => void;
  /** At every move, also one that changes nothing. */
  onValueChange?: (value: number) => void;
  /** Also after a touch without a move, and when the page takes the finger for scrolling. */
  onSlidingComplete?: (value: number) => void;
  testID?: string;
}

/** `finger` goes to the slider's `FingerArea`, whose moves the slider turns into values for `moveTo`. */
export function useHeldValue({ label, value, minimumValue = 0, maximumValue = 1, step = 0, ...owner }: HeldValueProps) {
  const scale = { minimumValue, maximumValue, step };
  const [held, setHeld] = useState<number>();
  /** The same, for a release that comes before the last move has been drawn. */
  const reached = useRef<number>(undefined);

  const hold = (now: number | undefined) => setHeld((reached.current = now));
  const start = () => {
    hold(value);
    owner.onSlidingStart?.(value);
  };
  /** Without a value it stays where it is. */
  const moveTo = (to: number | undefined) => {
    if (reached.current === undefined) return;
    const now = to ?? reached.current;
    hold(now);
    owner.onValueChange?.(now);
  };
  const end = () => {
    const last = reached.current;
    if (last === undefined) return;
    hold(undefined);
    owner.onSlidingComplete?.(last);
  };
  const stepBy = (steps: number) => {
    start();
    moveTo(onScale(value + steps * Math.max(step, (maximumValue - minimumValue) / 100), scale));
    end();
  };

  const shown = held ?? value;
  const share = shareOf(shown, scale);
  const finger = {
    // oxlint-disable-next-line react/refs -- both are handlers, called later
    ...sideways.props(end, stepBy),
    role: 'slider' as const,
    'aria-label': label,
    // Phones take only whole numbers for the range and the place in it.
    'aria-valuemin': 0,
    'aria-valuemax': 100,
    'aria-valuenow': Math.round(share * 100),
    'aria-valuetext': String(shown),
    onStart: start,
    onEnd: end,
    testID: owner.testID,
  };
  return { scale, share, moveTo, finger };
}

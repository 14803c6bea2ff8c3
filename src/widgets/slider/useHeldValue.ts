/** The value under a slider's finger, from the touch to the release; at all other times it is its owner's. */
import { useEffectEvent, useLayoutEffect, useRef, useState } from 'react';

import { stepping } from '../../platform/input/stepping';
import type { TouchEnd } from '../FingerArea';
import { onScale, type Scale, shareOf } from './sliderScale';

export interface HeldValueProps extends Partial<Scale> {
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
interface Touch {
  from: number;
  at: number;
  hasMoved?: boolean;
  /** A key holds it, and no finger. */
  byKey?: boolean;
}

const locked = {
  'aria-disabled': true,
  pointerEvents: 'none',
  onKeyDown: undefined,
  onAccessibilityAction: undefined,
} as const;

/** `finger` goes to the slider's `FingerArea`, whose moves the slider turns into values for `moveTo`. */
export function useHeldValue({
  label,
  value: told,
  defaultValue = 0,
  disabled,
  minimumValue = 0,
  maximumValue = 1,
  step = 0,
  ...owner
}: HeldValueProps) {
  const scale = { minimumValue, maximumValue, step };
  const [own, setOwn] = useState(defaultValue);
  const value = told ?? own;
  const [held, setHeld] = useState<number>();
  /** For a release that comes before the last move has been drawn. */
  const touch = useRef<Touch>(undefined);

  const start = () => {
    touch.current = { from: value, at: value };
    setHeld(value);
    owner.onSlidingStart?.(value);
  };
  /** Without a value it stays where it is. */
  const moveTo = (to: number | undefined) => {
    if (!touch.current) return;
    const at = (touch.current.at = to ?? touch.current.at);
    touch.current.hasMoved = true;
    setHeld(at);
    owner.onValueChange?.(at);
  };
  /** To the value before the touch, or to what has been reported since: not every owner takes the moves over. */
  const giveBack = ({ from, at }: Touch) => {
    const before = Object.is(value, at) ? from : value;
    if (!Object.is(before, at)) moveTo(before);
  };
  const end = (how: TouchEnd = 'lifted') => {
    if (!touch.current) return;
    if (how !== 'lifted') giveBack(touch.current);
    const { at, hasMoved } = touch.current;
    touch.current = undefined;
    setHeld(undefined);
    setOwn(at);
    if (how === 'lifted' && hasMoved) owner.onSlidingComplete?.(at);
    else owner.onSlidingCancel?.();
  };
  const stepBy = (steps: number) => {
    if (!touch.current) {
      start();
      touch.current = { from: value, at: value, byKey: true };
    }
    const { at, byKey } = touch.current;
    if (byKey) moveTo(onScale(at + steps * Math.max(step, (maximumValue - minimumValue) / 100), scale));
  };
  const letGo = () => touch.current?.byKey && end();
  const leave = useEffectEvent(() => end('gone'));
  useLayoutEffect(() => () => leave(), []);

  const shown = held ?? value;
  const share = shareOf(shown, scale);
  const finger = {
    // oxlint-disable-next-line react/refs -- a handler, called later
    ...stepping(stepBy, letGo),
    role: 'slider' as const,
    'aria-label': label,
    // Phones take only whole numbers for the range and the place in it.
    'aria-valuemin': 0,
    'aria-valuemax': 100,
    'aria-valuenow': Math.round(share * 100),
    'aria-valuetext': String(shown),
    onEnd: end,
    testID: owner.testID,
    ...(disabled && locked),
  };
  return { scale, share, start, isHeld: () => touch.current !== undefined, moveTo, finger };
}

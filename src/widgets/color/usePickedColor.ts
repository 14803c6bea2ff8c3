/** The colour that a picker holds, from one that its owner hands over to the next. */
import { type Ref, useImperativeHandle, useState } from 'react';

import { type ColorPart, hex2Hsv, type Hsv, turned } from './colors';

const white: Hsv = { h: 0, s: 0, v: 100 };

export interface ColorPickerHandle {
  /** Both owners' handlers get the colour. A part of one is only told of, unless it is to be the picker's own. */
  animate: (color: string | Hsv, part?: ColorPart, full?: boolean, isCurrent?: boolean) => void;
  /** The same, but a text that is no colour counts as white. */
  update: (color: string, part?: ColorPart, full?: boolean, isCurrent?: boolean) => void;
  /** To the colour that the owner has handed over last. */
  revert: () => void;
}

export interface PickedColorProps {
  /** White unless told otherwise. The picker goes along when it changes, and otherwise where the finger leads it. */
  color?: string | Hsv;
  /** While a finger moves. */
  onColorChange?: (color: Hsv) => void;
  onColorChangeComplete?: (color: Hsv) => void;
  ref?: Ref<ColorPickerHandle>;
}

const isSame = (one: Hsv, other: Hsv) => one.h === other.h && one.s === other.s && one.v === other.v;

function colorOf(color: string | Hsv): Hsv {
  if (typeof color !== 'string') return color;
  const found = hex2Hsv(color);
  if (!found) throw new RangeError(`"${color}" is no colour`);
  return found;
}

export function usePickedColor({ color: given = white, onColorChange, onColorChangeComplete, ref }: PickedColorProps) {
  const from = typeof given === 'string' ? (hex2Hsv(given) ?? white) : given;
  const [held, setHeld] = useState({ color: from, from });
  if (!isSame(held.from, from)) setHeld({ color: from, from });
  const { color } = held;

  const hold = (now: Hsv) => setHeld({ color: now, from });
  const change = (now: Hsv) => {
    hold(now);
    onColorChange?.(now);
  };
  const complete = (now: Hsv) => {
    hold(now);
    onColorChangeComplete?.(now);
  };
  const animate: ColorPickerHandle['animate'] = (to, part, full, isCurrent) => {
    const aim = turned(color, colorOf(to), part, full);
    if (!part || isCurrent) hold(aim);
    onColorChange?.(aim);
    onColorChangeComplete?.(aim);
  };
  useImperativeHandle(ref, () => ({
    animate,
    update: (to, ...how) => animate(hex2Hsv(to) ?? white, ...how),
    revert: () => animate(from),
  }));
  return { color, change, complete };
}

export type Picked = ReturnType<typeof usePickedColor>;

/** The colour that a picker holds, from one that its owner hands over to the next. */
import { type Ref, useImperativeHandle, useState } from 'react';

import { type ColorPart, hex2Hsv, type Hsv, replaceColorPart } from './colors';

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

const isSameColor = (one: Hsv, other: Hsv) => one.h === other.h && one.s === other.s && one.v === other.v;

function toHsv(color: string | Hsv): Hsv {
  if (typeof color !== 'string') return color;
  const parsedColor = hex2Hsv(color);
  if (!parsedColor) throw new RangeError(`"${color}" is no colour`);
  return parsedColor;
}

export function usePickedColor({
  color: ownerColorProp = white,
  onColorChange,
  onColorChangeComplete,
  ref,
}: PickedColorProps) {
  const ownerColor = typeof ownerColorProp === 'string' ? (hex2Hsv(ownerColorProp) ?? white) : ownerColorProp;
  const [state, setState] = useState({ color: ownerColor, ownerColor });
  if (!isSameColor(state.ownerColor, ownerColor)) setState({ color: ownerColor, ownerColor });
  const { color } = state;

  const setColor = (newColor: Hsv) => setState({ color: newColor, ownerColor });
  const change = (newColor: Hsv) => {
    setColor(newColor);
    onColorChange?.(newColor);
  };
  const complete = (newColor: Hsv) => {
    setColor(newColor);
    onColorChangeComplete?.(newColor);
  };
  const animate: ColorPickerHandle['animate'] = (newColor, part, full, isCurrent) => {
    const mixedColor = replaceColorPart(color, toHsv(newColor), part, full);
    if (!part || isCurrent) setColor(mixedColor);
    onColorChange?.(mixedColor);
    onColorChangeComplete?.(mixedColor);
  };
  useImperativeHandle(ref, () => ({
    animate,
    update: (newColor, ...options) => animate(hex2Hsv(newColor) ?? white, ...options),
    revert: () => animate(ownerColor),
  }));
  return { color, change, complete };
}

export type PickedColor = ReturnType<typeof usePickedColor>;

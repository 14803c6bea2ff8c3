/** The state of a color picker: the color in its `color` prop until the user picks another one or the prop changes. */
import { type Ref, useImperativeHandle, useState } from 'react';

import { type ColorPart, hex2Hsv, type Hsv, replaceColorPart } from './colors';

const white: Hsv = { h: 0, s: 0, v: 100 };

export interface ColorPickerHandle {
  /**
   * Sets the color and passes it to `onColorChange` and `onColorChangeComplete`. With `part`, only that part of the current color
   * is replaced, and the picker itself keeps its old color unless `isCurrent` is true.
   */
  animate: (color: string | Hsv, part?: ColorPart, full?: boolean, isCurrent?: boolean) => void;
  /** Like `animate`, but sets white if the text is not a hex color, where `animate` throws an error. */
  update: (color: string, part?: ColorPart, full?: boolean, isCurrent?: boolean) => void;
  /** Sets the color in the `color` prop again. */
  revert: () => void;
}

export interface PickedColorProps {
  /** White by default. When this changes, the picker shows the new color. */
  color?: string | Hsv;
  /** Runs for every new color while the user drags. */
  onColorChange?: (color: Hsv) => void;
  /** Runs when the user has finished choosing a color. */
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
  const changeColor = (newColor: Hsv) => {
    setColor(newColor);
    onColorChange?.(newColor);
  };
  const completeColorChange = (newColor: Hsv) => {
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
  return { color, changeColor, completeColorChange };
}

export type PickedColor = ReturnType<typeof usePickedColor>;

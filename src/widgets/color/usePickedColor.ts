/** The state of a color picker. It shows the color of its `color` prop until the user picks another color. */
import { type Ref, useImperativeHandle, useState } from 'react';

import { type ColorPart, hex2Hsv, type Hsv, replaceColorPart } from './colors';

const white: Hsv = { h: 0, s: 0, v: 100 };

export interface ColorPickerHandle {
  /**
   * Calls `onColorChange` and `onColorChangeComplete` with a new color, and shows it in the picker. With `part`, only
   * that part of the present color is replaced (`replaceColorPart` explains `full`), and the picker shows the new color
   * only if `isCurrent` is true.
   */
  animate: (color: string | Hsv, part?: ColorPart, full?: boolean, isCurrent?: boolean) => void;
  /** Like `animate`, but sets white if the text is not a hex color, where `animate` throws an error. */
  update: (color: string, part?: ColorPart, full?: boolean, isCurrent?: boolean) => void;
  /** Sets the color in the `color` prop again. */
  revert: () => void;
}

export interface PickedColorProps {
  /** The color that the picker shows at first and whenever this prop changes. White by default. */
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
  color: colorProp = white,
  onColorChange,
  onColorChangeComplete,
  ref,
}: PickedColorProps) {
  const colorFromProp = typeof colorProp === 'string' ? (hex2Hsv(colorProp) ?? white) : colorProp;
  const [state, setState] = useState({ color: colorFromProp, colorFromProp });
  if (!isSameColor(state.colorFromProp, colorFromProp)) setState({ color: colorFromProp, colorFromProp });
  const { color } = state;

  const setColor = (newColor: Hsv) => setState({ color: newColor, colorFromProp });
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
    revert: () => animate(colorFromProp),
  }));
  return { color, changeColor, completeColorChange };
}

export type PickedColor = ReturnType<typeof usePickedColor>;

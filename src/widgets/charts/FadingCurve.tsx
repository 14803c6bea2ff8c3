/** A curve, with a filled area below it that fades towards the bottom. Use it inside an `Svg`. */
import { useId } from 'react';
import { Defs, LinearGradient, Path, Stop } from 'react-native-svg';

import { colors } from '../theme';

export interface FadingCurveProps {
  /** The curve as an SVG path. `smoothCurve` creates this path and the one of `area`. */
  curve: string;
  /** The area below the curve as an SVG path. Without it, only the curve is drawn. */
  area?: string;
  width: number;
  color?: string;
  /** The opacity of the area at its top and its bottom. */
  opacity: readonly [top: number, bottom: number];
}

export function FadingCurve({ curve, area, width, color = colors.accent, opacity }: FadingCurveProps) {
  // In a browser, an id must be unique among all SVGs of the page.
  const id = `fade${useId().replace(/\W/g, '')}`;
  return (
    <>
      {area ? (
        <>
          <Defs>
            <LinearGradient id={id} x1="0" y1="0" x2="0" y2="1">
              <Stop offset="0" stopColor={color} stopOpacity={opacity[0]} />
              <Stop offset="1" stopColor={color} stopOpacity={opacity[1]} />
            </LinearGradient>
          </Defs>
          <Path d={area} fill={`url(#${id})`} />
        </>
      ) : null}
      <Path d={curve} fill="none" stroke={color} strokeWidth={width} strokeLinejoin="round" />
    </>
  );
}

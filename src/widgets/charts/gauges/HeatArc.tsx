/** An arc from cold at the lower left to hot at the lower right, with a glowing knob. It lies behind a square's texts. */
import { memo, useId } from 'react';
import { StyleSheet } from 'react-native';
import Svg, { Circle, Defs, LinearGradient, Path, RadialGradient, Stop } from 'react-native-svg';

import { colors } from '../../theme';

/** Degrees, clockwise from twelve o'clock. */
const [firstAngle, sweep] = [240, 240];
const shades = [
  [0, '#2060ff'],
  [0.35, '#9b40ff'],
  [0.55, '#ff86c8'],
  [0.78, '#ffaa20'],
  [1, '#ff4000'],
] as const;
const knobColor = '#BC15CB';
const glow = 20;

interface HeatArcProps {
  size: number;
  /** As `arcShare` gives it. */
  share: number;
  thickness: number;
}

export const HeatArc = memo(function Drawing({ size, share, thickness }: HeatArcProps) {
  // Covered screens stay drawn, and an id counts for the whole page.
  const id = useId().replace(/\W/g, '');
  const middle = size / 2;
  const radius = middle - 16 - thickness / 2;
  const pointAt = (along: number) => {
    const turn = ((firstAngle + along * sweep - 90) * Math.PI) / 180;
    return { cx: middle + radius * Math.cos(turn), cy: middle + radius * Math.sin(turn) };
  };
  const [from, to, knob] = [pointAt(0), pointAt(1), pointAt(share)];
  return (
    <Svg width={size} height={size} style={StyleSheet.absoluteFill}>
      <Defs>
        <LinearGradient id={`arc${id}`} x1="0" y1="0" x2="1" y2="0">
          {shades.map(([offset, color]) => (
            <Stop key={color} offset={offset} stopColor={color} />
          ))}
        </LinearGradient>
        <RadialGradient id={`glow${id}`}>
          <Stop offset={0.2} stopColor={knobColor} stopOpacity={0.7} />
          <Stop offset={1} stopColor={knobColor} stopOpacity={0} />
        </RadialGradient>
      </Defs>
      <Circle
        cx={middle}
        cy={middle}
        r={radius - 6 - thickness / 2}
        fill="none"
        stroke={colors.line}
        strokeWidth={1.2}
      />
      <Path
        d={`M${from.cx} ${from.cy}A${radius} ${radius} 0 1 1 ${to.cx} ${to.cy}`}
        fill="none"
        stroke={`url(#arc${id})`}
        strokeWidth={thickness}
        strokeLinecap="round"
      />
      <Circle {...knob} r={glow} fill={`url(#glow${id})`} />
      <Circle {...knob} r={8} fill={knobColor} stroke={colors.card} strokeWidth={2} />
    </Svg>
  );
});

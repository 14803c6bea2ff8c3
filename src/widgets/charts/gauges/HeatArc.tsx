/** An arc from cold (blue) to hot (red), with a glowing knob at the current value. Fills the background of a square. */
import { memo, useId } from 'react';
import { StyleSheet } from 'react-native';
import Svg, { Circle, Defs, LinearGradient, Path, RadialGradient, Stop } from 'react-native-svg';

import { colors } from '../../theme';

/** Where the arc starts, in degrees clockwise from the top. */
const startAngle = 240;
/** The length of the arc, in degrees. */
const sweepAngle = 240;
const gradientStops = [
  [0, '#2060ff'],
  [0.35, '#9b40ff'],
  [0.55, '#ff86c8'],
  [0.78, '#ffaa20'],
  [1, '#ff4000'],
] as const;
const knobColor = '#BC15CB';
const glowRadius = 20;

interface HeatArcProps {
  size: number;
  /** The position of the knob on the arc, from 0 to 1. `arcFraction` calculates it. */
  fraction: number;
  thickness: number;
}

export const HeatArc = memo(function Drawing({ size, fraction, thickness }: HeatArcProps) {
  // In a browser, an id must be unique among all SVGs of the page. These include the SVGs of the previous screens.
  const id = useId().replace(/\W/g, '');
  const center = size / 2;
  const radius = center - 16 - thickness / 2;
  const pointOnArc = (position: number) => {
    const radians = ((startAngle + position * sweepAngle - 90) * Math.PI) / 180;
    return { cx: center + radius * Math.cos(radians), cy: center + radius * Math.sin(radians) };
  };
  const start = pointOnArc(0);
  const end = pointOnArc(1);
  const knob = pointOnArc(fraction);
  return (
    <Svg width={size} height={size} style={StyleSheet.absoluteFill}>
      <Defs>
        <LinearGradient id={`arc${id}`} x1="0" y1="0" x2="1" y2="0">
          {gradientStops.map(([offset, color]) => (
            <Stop key={color} offset={offset} stopColor={color} />
          ))}
        </LinearGradient>
        <RadialGradient id={`glow${id}`}>
          <Stop offset={0.2} stopColor={knobColor} stopOpacity={0.7} />
          <Stop offset={1} stopColor={knobColor} stopOpacity={0} />
        </RadialGradient>
      </Defs>
      <Circle
        cx={center}
        cy={center}
        r={radius - 6 - thickness / 2}
        fill="none"
        stroke={colors.line}
        strokeWidth={1.2}
      />
      <Path
        d={`M${start.cx} ${start.cy}A${radius} ${radius} 0 1 1 ${end.cx} ${end.cy}`}
        fill="none"
        stroke={`url(#arc${id})`}
        strokeWidth={thickness}
        strokeLinecap="round"
      />
      <Circle {...knob} r={glowRadius} fill={`url(#glow${id})`} />
      <Circle {...knob} r={8} fill={knobColor} stroke={colors.card} strokeWidth={2} />
    </Svg>
  );
});

/** The chart of the fans' curve. The four points are at fixed positions, so the temperature axis isn't to scale. */
import { Circle, G, Line, Polyline } from 'react-native-svg';

import { clamp } from '../../shell/clamp';
import { colors, font } from '../../widgets/theme';
import { type CurvePoint, pointColors } from './curve';
import { Axes, ChartSvg, ChartLabel, lineColor } from './chartParts';

/**
 * In SVG units: `left` is the x of the vertical axis, `bottom` the y of 0 %. `pointXs` needs one
 * distinct x per point, because x also serves as the React key.
 */
const layouts = {
  preview: { height: 200, left: 36, bottom: 170, pointXs: [80, 160, 240, 310] },
  editor: { height: 205, left: 40, bottom: 172, pointXs: [78, 164, 250, 322] },
};
/**
 * The y of 100 %, shared by both variants.
 */
const top = 20;

export function CurveDrawing({ pts, variant }: { pts: readonly CurvePoint[]; variant: keyof typeof layouts }) {
  const { height, left, bottom, pointXs } = layouts[variant];
  // SVG's y grows downwards, so a higher duty gives a smaller y: 50 % in the preview is 170 - 0.5
  // * 150 = 95. Clamping keeps the point inside the axes, while its label still shows the
  // unclamped duty.
  const dutyToY = (duty: number) => bottom - (clamp(duty, 0, 100) / 100) * (bottom - top);
  // The position in `pts` alone decides x and colour. Points are neither sorted nor moved when
  // their temperature changes; only the label under them does.
  const points = pts.map((point, n) => ({ ...point, x: pointXs[n]!, y: dutyToY(point.duty), color: pointColors[n] }));
  return (
    <ChartSvg height={height} testID={`curve-${variant}`}>
      <Axes
        left={left}
        right={330}
        levels={[100, 75, 50, 25, 0].map(d => [dutyToY(d), `${d}%`])}
        labelOffset={[6, 4]}
      />
      {points.map(({ x, temp }) => (
        <G key={x}>
          <Line x1={x} x2={x} y1={top} y2={bottom} stroke={colors.faint} strokeWidth={0.6} strokeDasharray="3 3" />
          <ChartLabel x={x} y={bottom + 16} fontSize={font.tiny}>{`${Math.round(temp)}℃`}</ChartLabel>
        </G>
      ))}
      <Polyline
        points={points.map(({ x, y }) => `${x},${y}`).join(' ')}
        fill="none"
        stroke={lineColor}
        strokeWidth={2.5}
      />
      {points.map(({ x, y, duty, color }) => (
        <G key={x}>
          <Circle cx={x} cy={y} r={6} fill={colors.card} stroke={color} strokeWidth={2.5} />
          <ChartLabel
            x={x}
            y={y - 10}
            fill={color}
            fontSize={font.tiny}
            fontWeight="bold"
          >{`${Math.round(duty)}%`}</ChartLabel>
        </G>
      ))}
    </ChartSvg>
  );
}

/** Components for the two charts of the fan controller. */
import type { ReactNode } from 'react';
import Svg, { Line, Text, type TextProps } from 'react-native-svg';

import { colors, svgFontFamily, font } from '../../widgets/theme';

export const lineColor = '#3b82f6';

/** The coordinate system is 340 units wide and scales with the page. */
export const ChartSvg = ({ height, testID, children }: { height: number; testID: string; children: ReactNode }) => (
  <Svg width="100%" height={height} viewBox={`0 0 340 ${height}`} testID={testID}>
    {children}
  </Svg>
);

export const ChartLabel = (props: TextProps) => (
  <Text fontFamily={svgFontFamily} fontSize={font.axis} fill={colors.quiet} textAnchor="middle" {...props} />
);

export interface AxesProps {
  left: number;
  right: number;
  /** The horizontal lines from top to bottom. The last one is the axis. */
  levels: readonly (readonly [y: number, label: string])[];
  /** The distance of a label from the vertical axis, and of its baseline from the horizontal line. */
  labelOffset: readonly [x: number, y: number];
}

export function Axes({ left, right, levels, labelOffset: [dx, dy] }: AxesProps) {
  const [top] = levels[0]!;
  const [bottom] = levels.at(-1)!;
  return (
    <>
      {levels.map(([y]) => (
        <Line key={y} x1={left} x2={right} y1={y} y2={y} stroke={y === bottom ? colors.faint : colors.line} />
      ))}
      <Line x1={left} x2={left} y1={top} y2={bottom} stroke={colors.faint} />
      {levels.map(([y, label]) => (
        <ChartLabel key={y} x={left - dx} y={y + dy} textAnchor="end">
          {label}
        </ChartLabel>
      ))}
    </>
  );
}

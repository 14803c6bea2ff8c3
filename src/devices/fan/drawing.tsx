/** What the fan's two charts are drawn with. */
import type { ReactNode } from 'react';
import Svg, { Line, Text, type TextProps } from 'react-native-svg';

import { colors, svgFontFamily, font } from '../../widgets/theme';

export const lineColor = '#3b82f6';

/** 340 units wide, scaled into its line. */
export const Drawing = ({ height, testID, children }: { height: number; testID: string; children: ReactNode }) => (
  <Svg width="100%" height={height} viewBox={`0 0 340 ${height}`} testID={testID}>
    {children}
  </Svg>
);

export const Label = (props: TextProps) => (
  <Text fontFamily={svgFontFamily} fontSize={font.axis} fill={colors.quiet} textAnchor="middle" {...props} />
);

export interface AxesProps {
  left: number;
  right: number;
  /** From the top down; the last one is the axis. */
  levels: readonly (readonly [y: number, label: string])[];
  /** From the axis to a label's end, and from its line to its foot. */
  labelOffset: readonly [x: number, y: number];
}

export function Axes({ left, right, levels, labelOffset: [dx, dy] }: AxesProps) {
  const [top, bottom] = [levels[0]![0], levels.at(-1)![0]];
  return (
    <>
      {levels.map(([y]) => (
        <Line key={y} x1={left} x2={right} y1={y} y2={y} stroke={y === bottom ? colors.faint : colors.line} />
      ))}
      <Line x1={left} x2={left} y1={top} y2={bottom} stroke={colors.faint} />
      {levels.map(([y, label]) => (
        <Label key={y} x={left - dx} y={y + dy} textAnchor="end">
          {label}
        </Label>
      ))}
    </>
  );
}

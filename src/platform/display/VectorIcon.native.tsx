/** Draws an icon from its SVG path. */
import { Path, Svg } from 'react-native-svg';

import type { VectorIconProps } from './VectorIcon';

export const VectorIcon = ({ path, size, color }: VectorIconProps) => (
  <Svg viewBox="0 0 24 24" width={size} height={size}>
    <Path d={path} fill={color} />
  </Svg>
);

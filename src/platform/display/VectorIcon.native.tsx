/** One icon of the set, drawn from its path with the vector library. */
import { Path, Svg } from 'react-native-svg';

import type { VectorIconProps } from './VectorIcon';

export const VectorIcon = ({ path, size, color }: VectorIconProps) => (
  <Svg viewBox="0 0 24 24" width={size} height={size}>
    <Path d={path} fill={color} />
  </Svg>
);

/** A picture of the app by its name. */
import { VectorIcon } from '../platform/display/VectorIcon';
import { pictures } from './pictures';
import { colors } from './theme';

export type PictureName = keyof typeof pictures;

export const Picture = ({
  name,
  size = 24,
  color = colors.text,
}: {
  name: PictureName;
  size?: number;
  color?: string;
}) => <VectorIcon path={pictures[name][1]} size={size} color={color} />;

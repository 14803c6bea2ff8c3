/** Draws one of the app's icons by its name. */
import { VectorIcon } from '../platform/display/VectorIcon';
import { icons } from './icons';
import { colors } from './theme';

export type IconName = keyof typeof icons;

export const Icon = ({ name, size = 24, color = colors.text }: { name: IconName; size?: number; color?: string }) => (
  <VectorIcon path={icons[name][1]} size={size} color={color} />
);

/** An icon for the work state of a thermostat or channel. It pulses while the device heats, cools or pumps. */
import { Pulse } from '../../../platform/display/Pulse';
import { Icon } from '../../../widgets/Icon';
import { colors } from '../../../widgets/theme';
import type { WorkState } from '../readings/workStates';

const iconColors = { warm: colors.bad, cool: colors.cool, rest: colors.faint };

export function WorkStateIcon({
  icon,
  activity,
  size,
  color,
}: Omit<WorkState, 'text'> & { size: number; color?: string }) {
  const iconElement = <Icon name={icon} size={size} color={color ?? iconColors[activity ?? 'rest']} />;
  return activity ? <Pulse>{iconElement}</Pulse> : iconElement;
}

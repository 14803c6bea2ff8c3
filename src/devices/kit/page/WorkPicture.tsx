/** What a thermostat or a channel is doing, as a picture that breathes while it is at work. */
import { Pulse } from '../../../platform/display/Pulse';
import { Picture } from '../../../widgets/Picture';
import { colors } from '../../../widgets/theme';
import type { WorkState } from '../readings/workStates';

const tints = { warm: colors.bad, cool: colors.cool, rest: colors.faint };

export function WorkPicture({
  picture,
  active,
  size,
  color,
}: Omit<WorkState, 'text'> & { size: number; color?: string }) {
  const drawn = <Picture name={picture} size={size} color={color ?? tints[active ?? 'rest']} />;
  return active ? <Pulse>{drawn}</Pulse> : drawn;
}

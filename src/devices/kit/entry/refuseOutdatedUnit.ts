/** Refuses a number that the user has typed in another unit than the device now has: 77 ℉ must not become 77 ℃. */
import type { Screen } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';

/**
 * Returns whether the number must not be sent, and then shows the present unit as a toast. `typedUnit` is the unit beside the
 * number when the user started to type. It is empty if the device hadn't reported its unit yet.
 */
export function refuseOutdatedUnit(
  screen: Pick<Screen, 'toast'>,
  typedUnit: string | undefined,
  presentUnit: string | undefined,
): boolean {
  if (!presentUnit || presentUnit === typedUnit) return false;
  screen.toast(`${t('未发送单位变为')} ${presentUnit}`, 2500);
  return true;
}

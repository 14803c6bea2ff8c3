/** For numbers that the user types in the device's unit. If that unit changes meanwhile, 77 ℉ must not become 77 ℃. */
import type { Screen } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';

/**
 * Returns whether the unit has changed since the user started to type. If so, a toast says that the number wasn't sent,
 * and shows the present unit. Units are symbols such as "℃", and missing or empty until the device reports its unit.
 */
export function warnIfUnitChanged(
  screen: Pick<Screen, 'toast'>,
  typedUnit: string | undefined,
  presentUnit: string | undefined,
): boolean {
  if (!presentUnit || presentUnit === typedUnit) return false;
  screen.toast(`${t('未发送单位变为')} ${presentUnit}`, 2500);
  return true;
}

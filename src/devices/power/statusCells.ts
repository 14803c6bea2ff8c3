/** The contents of the status cells that power supplies and the AC meter have in common. */
import type { Screen } from '../../navigation/Screen';
import { alert } from '../../shell/alerts';
import { t } from '../../shell/i18n';
import { getOCPCode } from '../kit/readings/registers';
import type { Cell } from './CellBar';

export type CellContent = Omit<Cell, 'id' | 'label'>;

/** Shows "--" until the device reports the value. Until then, a tap on the cell does nothing. */
export const createContentOrDashes = <Raw>(raw: Raw | undefined, getContent: (raw: Raw) => CellContent): CellContent =>
  raw === undefined ? { text: '--', tone: 'faint' } : getContent(raw);

export const createOutputContent = (raw: number, onPress: () => void): CellContent =>
  raw ? { text: 'ON', tone: 'good', onPress } : { text: 'OFF', tone: 'quiet', onPress };

/** Shows the alarm. A tap asks for confirmation, and then clears the alarm if the screen is still open. */
export function createAlarmContent(code: number, screen: Screen, clearAlarm: () => void): CellContent {
  if (!code) return { icon: 'checked', tone: 'good' };
  const onConfirm = () => {
    if (screen.isOpen) clearAlarm();
  };
  const onPress = () =>
    alert(t('SC1000318'), t('SC1000319'), [{ text: t('SC1000321') }, { text: t('SC1000320'), onPress: onConfirm }]);
  return { text: getOCPCode(code), tone: 'bad', onPress };
}

/** Any value other than 0 and 1 means that the device has no buzzer. */
export function createBuzzerContent(raw: number, onPress: () => void): CellContent {
  if (raw === 0) return { isOn: false, icon: 'buzzerOff', tone: 'quiet', onPress };
  if (raw === 1) return { isOn: true, icon: 'buzzer', tone: 'accent', onPress };
  return { icon: 'noBuzzer', tone: 'faint' };
}

export const createLockContent = (raw: number, onPress: () => void): CellContent =>
  raw
    ? { isOn: true, icon: 'lock', tone: 'accent', onPress }
    : { isOn: false, icon: 'unlocked', tone: 'quiet', onPress };

/** The cells that a supply and the meter have alike: each from its raw value, and what a tap on it sends. */
import type { Screen } from '../../navigation/Screen';
import { alert } from '../../shell/alerts';
import { t } from '../../shell/i18n';
import { getOCPCode } from '../kit/readings/registers';
import type { Cell } from './CellBar';

export type CellContent = Omit<Cell, 'id' | 'label'>;

/** What the device has not told reads "--" and takes no tap. */
export const contentOrDashes = <Raw>(raw: Raw | undefined, getContent: (raw: Raw) => CellContent): CellContent =>
  raw === undefined ? { text: '--', tone: 'faint' } : getContent(raw);

export const outputContent = (raw: number, onPress: () => void): CellContent =>
  raw ? { text: 'ON', tone: 'good', onPress } : { text: 'OFF', tone: 'quiet', onPress };

/** The code is cleared only after a question, and not once its screen has gone. */
export function alarmContent(code: number, screen: Screen, clearAlarm: () => void): CellContent {
  if (!code) return { icon: 'checked', tone: 'good' };
  const onPress = () =>
    alert(t('SC1000318'), t('SC1000319'), [
      { text: t('SC1000321') },
      { text: t('SC1000320'), onPress: () => screen.isOpen && clearAlarm() },
    ]);
  return { text: getOCPCode(code), tone: 'bad', onPress };
}

/** Any value but these two says that no buzzer is fitted. */
export function buzzerContent(raw: number, onPress: () => void): CellContent {
  if (raw === 0) return { isOn: false, icon: 'buzzerOff', tone: 'quiet', onPress };
  if (raw === 1) return { isOn: true, icon: 'buzzer', tone: 'accent', onPress };
  return { icon: 'noBuzzer', tone: 'faint' };
}

export const lockContent = (raw: number, onPress: () => void): CellContent =>
  raw
    ? { isOn: true, icon: 'lock', tone: 'accent', onPress }
    : { isOn: false, icon: 'unlocked', tone: 'quiet', onPress };

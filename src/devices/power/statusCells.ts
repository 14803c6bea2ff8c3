/** The cells that a supply and the meter have alike: each from its raw value, and what a tap on it sends. */
import type { Screen } from '../../navigation/Screen';
import { alert } from '../../shell/alerts';
import { t } from '../../shell/i18n';
import { getOCPCode } from '../kit/readings/registers';
import type { Cell } from './CellBar';

export type Face = Omit<Cell, 'id' | 'label'>;

/** What the device has not told reads "--" and takes no tap. */
export const faceOf = <Raw>(raw: Raw | undefined, face: (raw: Raw) => Face): Face =>
  raw === undefined ? { text: '--', tone: 'faint' } : face(raw);

export const outputFace = (raw: number, tap: () => void): Face =>
  raw ? { text: 'ON', tone: 'good', tap } : { text: 'OFF', tone: 'quiet', tap };

/** The code is cleared only after a question, and not once its screen has gone. */
export function alarmFace(code: number, screen: Screen, clear: () => void): Face {
  if (!code) return { picture: 'checked', tone: 'good' };
  const tap = () =>
    alert(t('SC1000318'), t('SC1000319'), [
      { text: t('SC1000321') },
      { text: t('SC1000320'), onPress: () => screen.isOpen && clear() },
    ]);
  return { text: getOCPCode(code), tone: 'bad', tap };
}

/** Any value but these two says that no buzzer is fitted. */
export function buzzerFace(raw: number, tap: () => void): Face {
  if (raw === 0) return { on: false, picture: 'buzzerOff', tone: 'quiet', tap };
  if (raw === 1) return { on: true, picture: 'buzzer', tone: 'accent', tap };
  return { picture: 'noBuzzer', tone: 'faint' };
}

export const lockFace = (raw: number, tap: () => void): Face =>
  raw ? { on: true, picture: 'lock', tone: 'accent', tap } : { on: false, picture: 'unlocked', tone: 'quiet', tap };

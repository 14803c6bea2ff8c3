/** The app's keypad as a screen's class uses it: opened from a row, it checks the entry and hands it to the row's command. */
import { type Screen, watched } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import type { KeypadQuestion } from '../../../widgets/keypad/WenDuKeyboard';
import { onWire } from './typed';

/** A value that is no number opens as an empty entry. */
export interface KeypadRow extends KeypadQuestion {
  /** Both ends belong to it. An entry outside gets the toast and is not sent. */
  range?: { least: number; most: number; refusal: string };
  /** Asked first: an entry that it turns down stays in the open keypad. */
  accepts?: (number: string) => boolean;
  /** What an entry without a digit stands for; without this it is refused with "Cannot be empty". */
  whenEmpty?: string;
  /** Gets the entry as a proper number, and as it was typed for those who send it in quotes. */
  send(number: string, entry: { typed: string; unit: string }): void;
}

export class Keypad {
  readonly state = watched<{ row: KeypadRow | undefined }>({ row: undefined });

  constructor(private readonly screen: Screen) {}

  open(row: KeypadRow): void {
    this.state.row = { ...row, value: onWire(row.value ?? '') === undefined ? '' : row.value };
  }

  /** Nothing of the entry is kept. */
  close(): void {
    this.state.row = undefined;
  }

  handleConfirm(typed: string, unit?: string): void {
    const { row } = this.state;
    if (!row) return;
    const number = onWire(typed) ?? row.whenEmpty;
    if (number !== undefined && row.accepts?.(number) === false) return;
    this.close();
    if (number === undefined) return this.screen.toast(t('INDEXWENDU01不能为空'));
    const { range } = row;
    if (range && (Number(number) < range.least || Number(number) > range.most)) return this.screen.toast(range.refusal);
    row.send(number, { typed, unit: unit ?? row.unit ?? '' });
  }
}

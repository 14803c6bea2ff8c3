/** The app's keypad as a screen's class uses it: opened from a row, it checks the entry and hands it to the row's command. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import type { KeypadOptions } from '../../../widgets/keypad/WenDuKeyboard';
import { toWireNumber } from './numberText';

/** A value that is no number opens as an empty entry. */
export interface KeypadRequest extends KeypadOptions {
  /** Both ends belong to it. An entry outside gets the toast and is not sent. */
  range?: { min: number; max: number; errorText: string };
  /** Asked first: an entry that it turns down stays in the open keypad. */
  accepts?: (number: string) => boolean;
  /** What an entry without a digit stands for; without this it is refused with "Cannot be empty". */
  valueWhenEmpty?: string;
  /** Gets the entry as a proper number, and as it was typed for those who send it in quotes. */
  send(number: string, entry: { typed: string; unit: string }): void;
}

export class Keypad {
  readonly state = observableState<{ request: KeypadRequest | undefined }>({ request: undefined });

  constructor(private readonly screen: Screen) {}

  open(request: KeypadRequest): void {
    this.state.request = { ...request, value: toWireNumber(request.value ?? '') === undefined ? '' : request.value };
  }

  /** Nothing of the entry is kept. */
  close(): void {
    this.state.request = undefined;
  }

  handleConfirm(typed: string, unit?: string): void {
    const { request } = this.state;
    if (!request) return;
    const number = toWireNumber(typed) ?? request.valueWhenEmpty;
    if (number !== undefined && request.accepts?.(number) === false) return;
    this.close();
    if (number === undefined) return this.screen.toast(t('INDEXWENDU01不能为空'));
    const { range } = request;
    if (range && (Number(number) < range.min || Number(number) > range.max)) return this.screen.toast(range.errorText);
    request.send(number, { typed, unit: unit ?? request.unit ?? '' });
  }
}

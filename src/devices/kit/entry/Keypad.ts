/** The keypad of a screen. It checks the number that the user enters and passes it to a command. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import type { KeypadOptions } from '../../../widgets/keypad/WenDuKeyboard';
import { formatNumberForCommand } from './numberText';
import { warnIfUnitChanged } from './warnIfUnitChanged';

/** What the keypad asks for, and what happens with the number. If `value` isn't a number, the keypad opens empty. */
export interface KeypadRequest extends KeypadOptions {
  /**
   * The lowest and the highest accepted number. For other numbers, `errorText` appears as a toast, and nothing is sent.
   */
  range?: { min: number; max: number; errorText: string };
  /**
   * Runs before the other checks. If it returns `false`, the keypad stays open with the entry. `numberText` is
   * `undefined` if the entry has no digits.
   */
  validate?: (numberText: string | undefined) => boolean;
  /** Sends the number. `entry.typed` is the unchanged text, for commands that contain it in quotes. */
  send(numberText: string, entry: { typed: string; unit: string }): void;
}

export class Keypad {
  readonly state = observableState<{ request: KeypadRequest | undefined }>({ request: undefined });
  /** Creates the request with the present unit. `undefined` until the keypad is opened. */
  private createRequest?: () => KeypadRequest;

  constructor(private readonly screen: Screen) {}

  /**
   * Pass a function if the unit can change while the keypad is open. A number in the old unit is then not sent.
   * Instead, the keypad opens again with the new unit.
   */
  open(request: KeypadRequest | (() => KeypadRequest)): void {
    this.createRequest = typeof request === 'function' ? request : () => request;
    this.show(this.createRequest());
  }

  private show(request: KeypadRequest): void {
    const isNumber = formatNumberForCommand(request.value ?? '') !== undefined;
    this.state.request = { ...request, value: isNumber ? request.value : '' };
  }

  /** Discards the entry. */
  close(): void {
    this.state.request = undefined;
  }

  /** Checks the number that the user has entered, and sends it. `unit` is the unit that the user has chosen. */
  handleConfirm(typed: string, unit?: string): void {
    const { request } = this.state;
    if (!request) return;
    // If the keypad offers two units, the user has chosen one, so the unit of the number isn't outdated.
    if (!request.units) {
      const presentRequest = this.createRequest!();
      const isUnitOutdated = warnIfUnitChanged(this.screen, request.unit, presentRequest.unit);
      if (isUnitOutdated) return this.show({ ...presentRequest, value: '' });
    }
    const numberText = formatNumberForCommand(typed);
    if (request.validate?.(numberText) === false) return;
    this.close();
    if (numberText === undefined) return this.screen.toast(t('INDEXWENDU01不能为空'));
    const { range } = request;
    const isOutOfRange = range && (Number(numberText) < range.min || Number(numberText) > range.max);
    if (isOutOfRange) return this.screen.toast(range.errorText);
    request.send(numberText, { typed, unit: unit ?? request.unit ?? '' });
  }

  /** Closes the keypad without sending the number, because it has more digits than the keypad allows. */
  rejectTooManyDigits(): void {
    this.close();
    this.screen.toast(t('DIANJI输入数值错误'));
  }
}

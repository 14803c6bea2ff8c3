/**
 * The number field that the user is editing, on a screen that may have several. The text is sent when the keyboard or
 * the screen closes, or when the user goes to another field. A text without a number isn't sent, and the field shows
 * the reported value again.
 */
import { type Screen, observableState } from '../../../navigation/Screen';
import { keyboard } from '../../../platform/input/keyboard';
import { startStopwatch } from '../../../platform/timers';
import { clamp } from '../../../shell/clamp';
import { alertIfLost } from '../link/alertIfLost';
import { formatNumberForCommand } from './numberText';
import { warnIfUnitChanged } from './warnIfUnitChanged';

/**
 * The result of a filter that doesn't accept the typed text. The field shows `restoredText` instead, which isn't sent.
 */
export interface RejectedText {
  restoredText: string;
}

/**
 * After a key that was rejected, the user often types the rest of the number, which must not be sent as a new number.
 * So the next key still belongs to the rejected number for this time, in ms. The time is longer for users who type
 * slowly, and for a 0 or a point, which rarely start a number.
 */
const [minRejectionTime, maxRejectionTime] = [1000, 3000];

/**
 * Adds the last key to a rejected text, or deletes a character for Backspace. The field doesn't show that text, but its
 * old value `shownText`, which is selected. So a typed character replaces the old value, and Backspace clears it.
 */
function continueRejectedText(rejectedText: string, shownText: string, newText: string): string {
  if (!newText) return rejectedText.slice(0, -1);
  const isAppended = newText.length > shownText.length && newText.startsWith(shownText);
  return rejectedText + (isAppended ? newText.slice(shownText.length) : newText);
}

export class PendingEdit<Key extends string = string> {
  readonly state = observableState<{
    /** The key of the field that is being edited. Empty if there is none. */
    dangQianBianJiXiang: Key | '';
    /** The text in the field that is being edited. */
    dangQianBianJiXiangValue: string;
  }>({
    dangQianBianJiXiang: '',
    dangQianBianJiXiangValue: '',
  });
  /**
   * Whether the user has typed the text. Otherwise, it is a value from the device, which isn't sent: it may be
   * outdated.
   */
  private isTyped = false;
  /** The unit of the present field when the user started to edit it, or last cleared it to type another number. */
  private typedUnit?: string;
  /** What the user has typed in the present field. Only set if the last key was rejected. */
  private rejectedText?: string;
  /** Returns the time since the last key in the present field, in ms. */
  private timeSinceKey = () => Infinity;
  /** The shortest time between two keys in the present field, in ms. */
  private shortestPause = Infinity;

  constructor(
    private readonly screen: Screen,
    private readonly handlers: {
      /** Returns the text that the field shows after a key, or rejects the key. */
      filter(key: Key, text: string): string | RejectedText;
      /** Sends the number, which has the decimals that were typed. */
      commit(key: Key, numberText: string): void;
      /** Returns the present unit of a field. If it changes while the user types, the number isn't sent. */
      getUnit?(key: Key): string;
      /** Runs instead of `commit` if the text contains no number, for example to show a message. */
      onMissingNumber?(): void;
    },
  ) {
    screen.onFirstShown(() => {
      screen.addCleanup(keyboard.onHidden(() => this.keyboardDidHideHandler()));
      screen.beforeClose(() => this.commit());
    });
  }

  /** The text that a field shows: the typed text while the user edits it, otherwise the reported value. */
  getFieldText(key: Key, reported: string | undefined): string {
    return this.state.dangQianBianJiXiang === key ? this.state.dangQianBianJiXiangValue : (reported ?? '--');
  }

  /** Starts to edit a field, with the reported value as its text. Before that, sends the text of the previous field. */
  startEditing(key: Key, reported: string | undefined): void {
    // A field gets the focus again when the user cancels a swipe back, and keeps its text.
    if (this.state.dangQianBianJiXiang === key) return;
    this.commit();
    this.isTyped = false;
    this.typedUnit = this.handlers.getUnit?.(key);
    this.rejectedText = undefined;
    this.timeSinceKey = () => Infinity;
    this.shortestPause = Infinity;
    this.storeText(key, reported ?? '');
  }

  /** Returns whether the text was accepted. */
  changeText(key: Key, text: string): boolean {
    if (this.state.dangQianBianJiXiang !== key) this.startEditing(key, undefined);
    const typedText = this.getTypedText(text);
    // The user has cleared the field, and will type a number in the present unit.
    if (!typedText) this.typedUnit = this.handlers.getUnit?.(key);
    const filteredText = this.handlers.filter(key, typedText);
    const isAccepted = typeof filteredText === 'string';
    this.isTyped = isAccepted;
    this.rejectedText = isAccepted ? undefined : typedText;
    this.storeText(key, isAccepted ? filteredText : filteredText.restoredText);
    return isAccepted;
  }

  /**
   * Returns the changed text of the field. If the last key still belongs to a rejected text, returns that text with the
   * key.
   */
  private getTypedText(text: string): string {
    const pause = this.timeSinceKey();
    const usualPause = this.shortestPause === Infinity ? 0 : this.shortestPause;
    this.timeSinceKey = startStopwatch();
    this.shortestPause = Math.min(this.shortestPause, pause);
    if (this.rejectedText === undefined) return text;
    const rarelyStartsNumber = /^[0.]/.test(text);
    const rejectionTime = rarelyStartsNumber
      ? maxRejectionTime
      : clamp(2 * usualPause, minRejectionTime, maxRejectionTime);
    if (pause >= rejectionTime) return text;
    return continueRejectedText(this.rejectedText, this.state.dangQianBianJiXiangValue, text);
  }

  private storeText(key: Key, text: string): void {
    Object.assign(this.state, { dangQianBianJiXiang: key, dangQianBianJiXiangValue: text });
  }

  /** Discards the text of a field that disappears. If the whole screen is closing, the text is kept and still sent. */
  onFieldUnmount(key: Key): void {
    if (!this.screen.navigation.isLeaving()) this.discard(key);
  }

  /** Ends the edit without sending the text. */
  discard(key: Key): void {
    if (this.state.dangQianBianJiXiang === key) this.state.dangQianBianJiXiang = '';
  }

  /**
   * Sends the text when the keyboard closes. A swipe back also closes the keyboard, but the user may cancel the swipe
   * and go on typing. So nothing is sent during a swipe, and the `beforeClose` callback sends the text if the screen
   * really closes.
   */
  private keyboardDidHideHandler(): void {
    if (!this.screen.navigation.isLeaving()) this.commit();
  }

  /** Ends the edit, and sends the number that the user has typed. */
  private commit(): void {
    const { dangQianBianJiXiang: key, dangQianBianJiXiangValue: text } = this.state;
    if (!key) return;
    this.state.dangQianBianJiXiang = '';
    if (!this.isTyped) return;
    const isUnitOutdated = warnIfUnitChanged(this.screen, this.typedUnit, this.handlers.getUnit?.(key));
    if (isUnitOutdated) return;
    const numberText = formatNumberForCommand(text);
    if (numberText === undefined) return this.handlers.onMissingNumber?.();
    // Alert here, because `BrokerLink` only does so during a tap, and the keyboard may also close without one.
    alertIfLost(() => this.handlers.commit(key, numberText));
  }
}

/** One stored number in its field, and the field of a screen that has the focus. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { keyboard } from '../../../platform/input/keyboard';
import { t } from '../../../shell/i18n';
import type { Rule } from './rules';

export class Entry {
  /** Nothing while the field shows what is stored. */
  readonly state = observableState<{ typed: string | undefined }>({ typed: undefined });

  constructor(
    private readonly stored: number,
    /** Asked each time: it follows the rest of the form, and is missing while the device's scale is unknown. */
    private readonly getRule: () => Rule | undefined,
  ) {}

  get rule(): Rule | undefined {
    return this.getRule();
  }

  get text(): string {
    const { rule } = this;
    return rule ? (this.state.typed ?? rule.format(this.stored) ?? '') : '--';
  }

  /** As the device stores it. */
  get value(): number | undefined {
    const { rule, stored } = this;
    return rule?.keepsStoredIfUntouched && this.state.typed === undefined && Number.isFinite(stored)
      ? stored
      : rule?.parse(this.text);
  }

  /** A point that was hit twice is one, as on the keypad. */
  type(text: string): void {
    const typed = text.replace(/\.+/g, '.');
    if (this.rule) this.state.typed = this.rule.filterTyped?.(typed) ?? typed;
  }

  /** Tells whether the text passed. */
  finishTyping(): boolean {
    const { rule, text } = this;
    const normalized = rule ? rule.normalize(text, this.stored) : text;
    if (normalized !== text) this.state.typed = normalized;
    return normalized !== undefined;
  }
}

export class Editing {
  private entry: Entry | undefined;

  constructor(
    private readonly screen: Screen,
    /** Told of a field that was typed in or left. */
    private readonly onTouched?: (entry: Entry) => void,
  ) {}

  /** A phone may tell of the new focus before the old one is lost. */
  focus(entry: Entry): void {
    if (this.entry && this.entry !== entry) this.blur(this.entry);
    this.entry = entry;
  }

  type(entry: Entry, text: string): void {
    this.focus(entry);
    entry.type(text);
    this.onTouched?.(entry);
  }

  blur(entry: Entry): void {
    if (this.entry !== entry) return;
    this.entry = undefined;
    const reminder = entry.rule?.reminder;
    if (!entry.finishTyping() && reminder) this.screen.toast(t(reminder), 1500);
    this.onTouched?.(entry);
  }

  /** On a phone a tap on a button leaves the focus where it is. */
  finish(): void {
    if (this.entry) this.blur(this.entry);
    keyboard.dismiss();
  }

  /** Whether all of them can go out; if not, the user is told why. */
  checkComplete(entries: readonly Entry[]): boolean {
    const incomplete = entries.filter(entry => entry.value === undefined);
    if (incomplete.length)
      this.screen.toast(t(incomplete.some(({ rule }) => !rule) ? 'SC1000351' : 'INDEXWENDU01不能为空'));
    return !incomplete.length;
  }
}

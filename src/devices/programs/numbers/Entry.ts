/** One stored number in its field, and the field of a screen that has the focus. */
import { type Screen, watched } from '../../../navigation/Screen';
import { keyboard } from '../../../platform/input/keyboard';
import { t } from '../../../shell/i18n';
import type { Rule } from './rules';

export class Entry {
  /** Nothing while the field shows what is stored. */
  readonly state = watched<{ typed: string | undefined }>({ typed: undefined });

  constructor(
    private readonly stored: number,
    /** Asked each time: it follows the rest of the form, and is missing while the device's scale is unknown. */
    private readonly ruleNow: () => Rule | undefined,
  ) {}

  get rule(): Rule | undefined {
    return this.ruleNow();
  }

  get text(): string {
    const { rule } = this;
    return rule ? (this.state.typed ?? rule.shown(this.stored) ?? '') : '--';
  }

  /** As the device stores it. */
  get value(): number | undefined {
    const { rule, stored } = this;
    return rule?.keepsStored && this.state.typed === undefined && Number.isFinite(stored)
      ? stored
      : rule?.sent(this.text);
  }

  /** A point that was hit twice is one, as on the keypad. */
  type(text: string): void {
    const typed = text.replace(/\.+/g, '.');
    if (this.rule) this.state.typed = this.rule.typed?.(typed) ?? typed;
  }

  /** Tells whether the text passed. */
  leave(): boolean {
    const { rule, text } = this;
    const left = rule ? rule.left(text, this.stored) : text;
    if (left !== text) this.state.typed = left;
    return left !== undefined;
  }
}

export class Editing {
  private entry: Entry | undefined;

  constructor(
    private readonly screen: Screen,
    /** Told of a field that was typed in or left. */
    private readonly touched?: (entry: Entry) => void,
  ) {}

  /** A phone may tell of the new focus before the old one is lost. */
  focus(entry: Entry): void {
    if (this.entry && this.entry !== entry) this.leave(this.entry);
    this.entry = entry;
  }

  type(entry: Entry, text: string): void {
    this.focus(entry);
    entry.type(text);
    this.touched?.(entry);
  }

  leave(entry: Entry): void {
    if (this.entry !== entry) return;
    this.entry = undefined;
    const reminder = entry.rule?.reminder;
    if (!entry.leave() && reminder) this.screen.toast(t(reminder), 1500);
    this.touched?.(entry);
  }

  /** On a phone a tap on a button leaves the focus where it is. */
  end(): void {
    if (this.entry) this.leave(this.entry);
    keyboard.dismiss();
  }

  /** Whether all of them can go out; if not, the user is told why. */
  areComplete(entries: readonly Entry[]): boolean {
    const lacking = entries.filter(entry => entry.value === undefined);
    if (lacking.length) this.screen.toast(t(lacking.some(({ rule }) => !rule) ? 'SC1000351' : 'INDEXWENDU01不能为空'));
    return !lacking.length;
  }
}

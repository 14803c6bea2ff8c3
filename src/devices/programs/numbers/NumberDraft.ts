/** A number while the user edits it, and the focus handling for all number fields of a screen. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { keyboard } from '../../../platform/input/keyboard';
import { t } from '../../../shell/i18n';
import { getNumberErrorText, type NumberRule } from './rules';

export class NumberDraft {
  /** The typed text. `undefined` while the field shows the stored number. */
  readonly state = observableState<{ typed: string | undefined }>({ typed: undefined });
  /**
   * Says why the typed number was replaced. `undefined` if it was accepted, or after a tap on "Save" has shown this
   * text.
   */
  errorText?: string;

  constructor(
    private readonly stored: number,
    /** Returns `undefined` while the number's decimals are unknown. The rule can depend on other fields of the form. */
    private readonly getRule: () => NumberRule | undefined,
  ) {}

  get rule(): NumberRule | undefined {
    return this.getRule();
  }

  get text(): string {
    const { rule } = this;
    return rule ? (this.state.typed ?? rule.format(this.stored) ?? '') : '--';
  }

  /** The number in the device's format. `undefined` if the text isn't valid. */
  get value(): number | undefined {
    const { rule, stored } = this;
    if (!rule) return undefined;
    const keepsStored = rule.keepsStoredIfUntouched && this.state.typed === undefined && Number.isFinite(stored);
    return keepsStored ? stored : rule.parse(this.text);
  }

  /** Replaces repeated decimal points by one: "1..5" becomes "1.5". */
  typeText(text: string): void {
    const typed = text.replace(/\.+/g, '.');
    this.errorText = undefined;
    if (this.rule) this.state.typed = this.rule.filterTyped?.(typed) ?? typed;
  }

  /** Corrects the text after the user has left the field. The stored number replaces an invalid one. */
  finishTyping(): void {
    const { rule, state } = this;
    if (!rule || state.typed === undefined) return;
    const normalized = rule.normalize(state.typed);
    const hasLostMinus = state.typed.includes('-') && !normalized?.includes('-');
    if (normalized === undefined || hasLostMinus) this.errorText = getNumberErrorText(state.typed, rule);
    state.typed = normalized;
  }
}

/** Handles the input events of a screen's number fields. */
export class NumberFieldEditing {
  private focusedDraft: NumberDraft | undefined;

  constructor(private readonly screen: Screen) {}

  /** Runs when a field gets the focus. Also handles the blur of the previous field, which a phone may report later. */
  focus(draft: NumberDraft): void {
    if (this.focusedDraft && this.focusedDraft !== draft) this.blur(this.focusedDraft);
    this.focusedDraft = draft;
  }

  typeText(draft: NumberDraft, text: string): void {
    this.focus(draft);
    draft.typeText(text);
  }

  blur(draft: NumberDraft): void {
    if (this.focusedDraft !== draft) return;
    this.focusedDraft = undefined;
    draft.finishTyping();
    if (draft.errorText) this.screen.toast(draft.errorText);
  }

  /** Call this when the user taps a button, because on phones the field keeps the focus. */
  finishEditing(): void {
    if (this.focusedDraft) this.blur(this.focusedDraft);
    keyboard.dismiss();
  }

  /**
   * Returns whether the numbers can be saved. If not, a toast shows the reason. After an invalid number, this prevents
   * only the first attempt, so that the user sees what has replaced the number before it is saved.
   */
  checkBeforeSaving(drafts: readonly NumberDraft[]): boolean {
    const errorText = drafts.find(draft => draft.errorText)?.errorText;
    if (errorText) {
      for (const draft of drafts) draft.errorText = undefined;
      this.screen.toast(errorText);
      return false;
    }
    const incomplete = drafts.filter(draft => draft.value === undefined);
    if (!incomplete.length) return true;
    const hasUnknownDecimals = incomplete.some(({ rule }) => !rule);
    this.screen.toast(t(hasUnknownDecimals ? 'SC1000351' : 'INDEXWENDU01不能为空'));
    return false;
  }
}

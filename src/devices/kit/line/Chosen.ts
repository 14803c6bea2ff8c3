/**
 * Settings that show what the user has chosen at once and without a cover. A choice stands against reports that tell
 * something else, for these may have been under way already, or answer the tap before it. When none has confirmed it in
 * time the device is asked, and then its word counts.
 */
import type { Screen } from '../../../navigation/Screen';
import { Unconfirmed } from './Unconfirmed';

interface Choice<Value> {
  value: Value;
  /** Those that have no answer yet. */
  taps: number;
  answer: Unconfirmed;
}

export class Chosen<Name extends PropertyKey, Value> {
  private readonly choices = new Map<Name, Choice<Value>>();

  constructor(
    private readonly screen: Screen,
    /** Asks the device for these settings. */
    private readonly ask: () => void,
  ) {}

  /** It has gone out, and shows from now on. */
  made(name: Name, value: Value): void {
    const taps = this.standing(name)?.taps ?? 0;
    this.forget(name);
    const answer = new Unconfirmed(this.screen, this.ask);
    answer.changed();
    this.choices.set(name, { value, taps: taps + 1, answer });
  }

  private standing(name: Name): Choice<Value> | undefined {
    const choice = this.choices.get(name);
    return choice?.answer.isInDoubt ? undefined : choice;
  }

  /** What shows after a report. One that was lost on the way shows no more, and stands no more. */
  after(name: Name, told: Value, shown?: Value): Value {
    const choice = this.standing(name);
    if (choice && choice.value === shown && told !== shown) return choice.value;
    this.forget(name);
    return told;
  }

  /** The same for a whole record. */
  over<Told extends { readonly [N in Name]?: Value }>(told: Told, shown: Told): Told {
    const names = [...this.choices.keys()];
    return { ...told, ...Object.fromEntries(names.map(name => [name, this.after(name, told[name]!, shown[name])])) };
  }

  /** For a device that answers each tap by itself: what it reports after the last of these answers counts. */
  answered(name: Name): void {
    const choice = this.choices.get(name);
    if (choice && --choice.taps <= 0) this.forget(name);
  }

  forget(name: Name): void {
    this.choices.get(name)?.answer.told();
    this.choices.delete(name);
  }
}

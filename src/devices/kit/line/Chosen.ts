/**
 * Settings that show what the user has chosen at once and without a cover. A choice stands against reports that tell
 * something else, for these may have been under way already, or answer the tap before it. When none has confirmed it in
 * time the device is asked, and then its word counts.
 */
import type { Screen } from '../../../navigation/Screen';
import { Unconfirmed } from './Unconfirmed';

export class Chosen<Name, Value> {
  private readonly choices = new Map<Name, { value: Value; answer: Unconfirmed }>();

  constructor(
    private readonly screen: Screen,
    /** Asks the device for these settings. */
    private readonly ask: () => void,
  ) {}

  /** It has gone out, and shows from now on. */
  made(name: Name, value: Value): void {
    this.forget(name);
    const answer = new Unconfirmed(this.screen, this.ask);
    answer.changed();
    this.choices.set(name, { value, answer });
  }

  /** What shows after a report. One that was lost on the way shows no more, and stands no more. */
  after(name: Name, told: Value, shown?: Value): Value {
    const choice = this.choices.get(name);
    if (choice && !choice.answer.isInDoubt && choice.value === shown && told !== shown) return choice.value;
    this.forget(name);
    return told;
  }

  forget(name: Name): void {
    this.choices.get(name)?.answer.told();
    this.choices.delete(name);
  }
}

/**
 * The settings of a form. What the user has changed there stands against reports until it is sent or given up; all else
 * follows the device. What only makes sense together, as minutes and seconds do, is changed together.
 */
import { watched } from '../../../navigation/Screen';
import { ifLost } from '../../../shell/links/early';

export class Draft<Settings extends object> {
  private readonly state: { told: Settings; changes: Partial<Settings> };
  /** The changes are on their way. */
  private isSent = false;

  /** `unknown` stands there until the device has told. */
  constructor(unknown: Settings) {
    this.state = watched({ told: unknown, changes: {} });
  }

  /** What the device has told last: whether something was saved shows here, not in the form. */
  get told(): Readonly<Settings> {
    return this.state.told;
  }

  /** What stands in the form, and goes out with it. */
  get shown(): Readonly<Settings> {
    return { ...this.state.told, ...this.state.changes };
  }

  /** What the user has changed, and only that. */
  get changes(): Readonly<Partial<Settings>> {
    return this.state.changes;
  }

  reported(settings: Partial<Settings>): void {
    this.state.told = { ...this.state.told, ...settings };
    if (this.isSent) this.drop();
  }

  change(settings: Partial<Settings>): void {
    this.isSent = false;
    this.state.changes = { ...this.state.changes, ...settings };
  }

  /** At the opening and at the cross, and once it has gone out. */
  drop(): void {
    this.isSent = false;
    this.state.changes = {};
  }

  /** For a form that stays open: what `order` takes along stands there until the device speaks, and longer if it was lost. */
  send(order: () => void): void {
    this.isSent = true;
    ifLost(() => (this.isSent = false), order);
  }
}

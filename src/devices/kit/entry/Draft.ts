/**
 * The settings of a form. What the user has changed there stands against reports until it is sent or given up; all else
 * follows the device. What only makes sense together, as minutes and seconds do, is changed together.
 */
import { observableState } from '../../../navigation/Screen';
import { rollBackIfLost } from '../../../shell/links/optimistic';

export class Draft<Settings extends object> {
  private readonly state: { reported: Settings; changes: Partial<Settings> };
  /** The changes are on their way. */
  private isSent = false;

  /** `unknown` stands there until the device has told. */
  constructor(initialValues: Settings) {
    this.state = observableState({ reported: initialValues, changes: {} });
  }

  /** What the device has told last: whether something was saved shows here, not in the form. */
  get reported(): Readonly<Settings> {
    return this.state.reported;
  }

  /** What stands in the form, and goes out with it. */
  get values(): Readonly<Settings> {
    return { ...this.state.reported, ...this.state.changes };
  }

  /** What the user has changed, and only that. */
  get changes(): Readonly<Partial<Settings>> {
    return this.state.changes;
  }

  applyReport(settings: Partial<Settings>): void {
    this.state.reported = { ...this.state.reported, ...settings };
    if (this.isSent) this.clearChanges();
  }

  change(settings: Partial<Settings>): void {
    this.isSent = false;
    this.state.changes = { ...this.state.changes, ...settings };
  }

  /** At the opening and at the cross, and once it has gone out. */
  clearChanges(): void {
    this.isSent = false;
    this.state.changes = {};
  }

  /** For a form that stays open: what `order` takes along stands there until the device speaks, and longer if it was lost. */
  send(sendForm: () => void): void {
    this.isSent = true;
    rollBackIfLost(() => (this.isSent = false), sendForm);
  }
}

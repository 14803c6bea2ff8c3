/**
 * The settings in a form. Reports from the device update them, except for the settings that the user has changed. Those
 * stay until they are sent or discarded. Change settings that belong together, such as minutes and seconds, in one
 * call.
 */
import { observableState } from '../../../navigation/Screen';
import { rollBackIfLost } from '../../../shell/links/optimisticUpdates';

export class Draft<Settings extends object> {
  private readonly state: { reported: Settings; changes: Partial<Settings> };
  /** Whether the changes were sent. The next report then replaces them. */
  private isSent = false;

  /** The form shows `initialValues` until the device reports its settings. */
  constructor(initialValues: Settings) {
    this.state = observableState({ reported: initialValues, changes: {} });
  }

  /** The settings as last reported. Only these show whether the device has stored a change. */
  get reported(): Readonly<Settings> {
    return this.state.reported;
  }

  /** The reported settings with the user's changes. This is what the form shows and sends. */
  get values(): Readonly<Settings> {
    return { ...this.state.reported, ...this.state.changes };
  }

  /** Only the settings that the user has changed. */
  get changes(): Readonly<Partial<Settings>> {
    return this.state.changes;
  }

  applyReport(settings: Partial<Settings>): void {
    this.state.reported = { ...this.state.reported, ...settings };
    if (this.isSent) this.clearChanges();
  }

  changeSettings(settings: Partial<Settings>): void {
    this.isSent = false;
    this.state.changes = { ...this.state.changes, ...settings };
  }

  /** Discards the changes. Call it when the form opens, when the user cancels, and after sending a form that closes. */
  clearChanges(): void {
    this.isSent = false;
    this.state.changes = {};
  }

  /**
   * Sends the changes of a form that stays open. The form shows them until the next report, and keeps them if the
   * command is lost.
   */
  sendChanges(sendForm: () => void): void {
    this.isSent = true;
    rollBackIfLost({ send: sendForm, onLost: () => (this.isSent = false) });
  }
}

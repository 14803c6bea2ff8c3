/** A step that names a device, registers it once its MAC is known, and ends on the word of the back end. */
import { Screen, observableState } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { alertCommandLost } from '../../kit/link/alertIfLost';
import type { NetworkParams } from '../params';
import type { Naming } from './Naming';
import { createUserDevice, returnCategory } from './registration';

export abstract class NamingStep extends Screen<NetworkParams> {
  abstract readonly naming: Naming;
  readonly result = observableState({ lianJieWanCheng: false, chengGongMsg: '' });
  protected macAddress = '';
  /** Under way, also for whoever has taken the cover away: another tap waits for the same answer. */
  protected pendingSave: Promise<void> | undefined;

  protected override onOpen(): void {
    this.listen('goBackTwo', () => this.navigation.close());
    this.naming.open();
  }

  protected override onClose(): void {
    emit('refSheBeiFenLei');
  }

  protected saveSheBei(): Promise<void> {
    this.pendingSave ??= this.register().finally(() => (this.pendingSave = undefined));
    return this.runWithOverlay(() => this.pendingSave!);
  }

  private async register(): Promise<void> {
    const answer = await createUserDevice(this, { ...this.naming.nameAndCategory, macAddress: this.macAddress }, '"');
    if (!answer) return alertCommandLost();
    if (answer.success) {
      this.result.chengGongMsg = answer.successMsg?.[0] ?? '';
      this.result.lianJieWanCheng = true;
    }
    this.toast((answer.success ? answer.successMsg : answer.errorMsg)?.[0]);
    void returnCategory(this.params, this.naming.state.fenLeiRowData);
  }

  /** Name and category stay as they were. */
  addAnother(): void {
    this.result.lianJieWanCheng = false;
  }
}

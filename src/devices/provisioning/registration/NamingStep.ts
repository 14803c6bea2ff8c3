/** A step that names a device, registers it once its MAC is known, and ends on the word of the back end. */
import { Screen, watched } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { sayLost } from '../../kit/line/sayIfLost';
import type { NetworkParams } from '../params';
import type { Naming } from './Naming';
import { createUserDevice, handBack } from './registration';

export abstract class NamingStep extends Screen<NetworkParams> {
  abstract readonly naming: Naming;
  readonly result = watched({ lianJieWanCheng: false, chengGongMsg: '' });
  protected macAddress = '';
  /** Under way, also for whoever has taken the cover away: another tap waits for the same answer. */
  protected saving: Promise<void> | undefined;

  protected override open(): void {
    this.listen('goBackTwo', () => this.place.close());
    this.naming.open();
  }

  protected override close(): void {
    emit('refSheBeiFenLei');
  }

  protected saveSheBei(): Promise<void> {
    this.saving ??= this.register().finally(() => (this.saving = undefined));
    return this.order(() => this.saving!);
  }

  private async register(): Promise<void> {
    const answer = await createUserDevice(this, { ...this.naming.chosen, macAddress: this.macAddress }, '"');
    if (!answer) return sayLost();
    if (answer.success) {
      this.result.chengGongMsg = answer.successMsg?.[0] ?? '';
      this.result.lianJieWanCheng = true;
    }
    this.toast((answer.success ? answer.successMsg : answer.errorMsg)?.[0]);
    void handBack(this.params, this.naming.state.fenLeiRowData);
  }

  /** Name and category stay as they were. */
  addAnother(): void {
    this.result.lianJieWanCheng = false;
  }
}

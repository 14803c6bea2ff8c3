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

  protected override open(): void {
    this.listen('goBackTwo', () => this.place.close());
    this.naming.open();
  }

  protected override close(): void {
    emit('refSheBeiFenLei');
  }

  protected async saveSheBei(macAddress: string): Promise<void> {
    const answer = await createUserDevice(this, { ...this.naming.chosen, macAddress }, '"');
    if (!answer) return sayLost();
    if (answer.success) {
      this.result.chengGongMsg = answer.successMsg?.[0] ?? '';
      this.result.lianJieWanCheng = true;
    }
    this.toast((answer.success ? answer.successMsg : answer.errorMsg)?.[0]);
    await handBack(this.params, this.naming.fenLeiRowData);
  }

  /** Name and category stay as they were. */
  addAnother(): void {
    this.result.lianJieWanCheng = false;
  }
}

/** What others share with this account: the cloud's word of a new device, and who owns one that is here. */
import { watched } from '../../navigation/Screen';
import { oneAtATime } from '../../platform/waiting';
import { globals } from '../../shell/globals';
import { mqttClient } from '../../shell/links/mqtt';
import { isPlain, type Message } from '../../shell/links/mqttConnection';
import type { DeviceRecord } from '../record';

export class Shares {
  readonly state = watched({
    newShareDeviceVisable: false,
    dangQianSheBeiFenXiangVisable: false,
    dangQianSheBeiFenXiangRen: '',
  });
  /** Somebody may share a whole house at once. */
  private readonly reload: () => Promise<void>;

  constructor(reload: () => Promise<void>) {
    this.reload = oneAtATime(reload);
  }

  /** Where the cloud announces that somebody shares a device with this account. */
  private get newShare(): string {
    const account = globals.curUserPhone.split('-')[1];
    return account ? `newshare${account}` : '';
  }

  /** Only on a connected client. An e-mail address may hold signs that a subscription must not. */
  subscribe(): void {
    if (isPlain(this.newShare)) mqttClient.subscribe(this.newShare, 1);
  }

  /** Tells whether the message was an announcement. */
  hear({ destinationName }: Message): boolean {
    if (destinationName !== this.newShare) return false;
    this.state.newShareDeviceVisable = true;
    void this.reload();
    return true;
  }

  fenXiangRen({ shareUserPhone = '' }: DeviceRecord): void {
    this.state.dangQianSheBeiFenXiangRen = shareUserPhone;
    this.state.dangQianSheBeiFenXiangVisable = true;
  }
}

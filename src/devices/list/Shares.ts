/** What others share with this account: the cloud's word of a new device, and who owns one that is here. */
import { observableState } from '../../navigation/Screen';
import { oneAtATime } from '../../platform/timers';
import { globals } from '../../shell/globals';
import { mqttClient } from '../../shell/links/mqtt';
import { hasNoWildcards, type Message } from '../../shell/links/MqttConnection';
import type { DeviceRecord } from '../record';

export class Shares {
  readonly state = observableState({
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
  private get newShareTopic(): string {
    const account = globals.curUserPhone.split('-')[1];
    return account ? `newshare${account}` : '';
  }

  /** Only on a connected client. An e-mail address may hold signs that a subscription must not. */
  subscribe(): void {
    if (hasNoWildcards(this.newShareTopic)) mqttClient.subscribe(this.newShareTopic, 1);
  }

  /** Tells whether the message was an announcement. */
  handleIfNewShare({ destinationName }: Message): boolean {
    if (destinationName !== this.newShareTopic) return false;
    this.state.newShareDeviceVisable = true;
    void this.reload();
    return true;
  }

  fenXiangRen({ shareUserPhone = '' }: DeviceRecord): void {
    this.state.dangQianSheBeiFenXiangRen = shareUserPhone;
    this.state.dangQianSheBeiFenXiangVisable = true;
  }
}

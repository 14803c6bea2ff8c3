/** Devices that other accounts share with this one: announces new ones, and shows who owns a device. */
import { observableState } from '../../navigation/Screen';
import { coalesceCalls } from '../../platform/timers';
import { globals } from '../../shell/globals';
import { mqttClient } from '../../shell/links/mqtt';
import { isValidTopicPart, type Message } from '../../shell/links/MqttConnection';
import type { DeviceRecord } from '../record';

export class Shares {
  readonly state = observableState({
    /** Whether the message about a new shared device is open. */
    newShareDeviceVisable: false,
    /** Whether the message about the owner of a shared device is open. */
    dangQianSheBeiFenXiangVisable: false,
    /** The account that owns this device. */
    dangQianSheBeiFenXiangRen: '',
  });
  /** Reloads the device list. If many devices are shared at once, this happens only once or twice. */
  private readonly reload: () => Promise<void>;

  constructor(reload: () => Promise<void>) {
    this.reload = coalesceCalls(reload);
  }

  /**
   * The back end publishes on this topic when another account shares a device with this one. Empty without an account.
   */
  private get newShareTopic(): string {
    const account = globals.curUserPhone.split('-')[1];
    return account ? `newshare${account}` : '';
  }

  /**
   * The broker must be connected. Does nothing if the account is an e-mail address with characters that are invalid in
   * topics.
   */
  subscribeToNewShares(): void {
    if (isValidTopicPart(this.newShareTopic)) mqttClient.subscribe(this.newShareTopic, 1);
  }

  /** Returns whether the message announces a new share. */
  handleIfNewShare({ destinationName }: Message): boolean {
    if (destinationName !== this.newShareTopic) return false;
    this.state.newShareDeviceVisable = true;
    void this.reload();
    return true;
  }

  /** Shows which account shares the device. */
  fenXiangRen({ shareUserPhone = '' }: DeviceRecord): void {
    this.state.dangQianSheBeiFenXiangRen = shareUserPhone;
    this.state.dangQianSheBeiFenXiangVisable = true;
  }
}

/** The group of Bluetooth speakers at the end of the categories: this phone knows them, and no back end does. */
import { bluetoothGroupId, type UserDeviceClassify } from '../../accounts/categories';
import { t } from '../../shell/i18n';
import { removeSpeaker, loadSpeakers } from '../kit/phone/storedSpeakers';
import type { Devices } from './Devices';

export const createSpeakerCategory = (): UserDeviceClassify => ({
  businessId: bluetoothGroupId,
  name: t('WODESHEBEI我的蓝牙设备'),
});

export class Speakers {
  constructor(private readonly devices: Devices) {}

  showLocalGroup(): Promise<void> {
    return this.devices.showLocalDevices(bluetoothGroupId, loadSpeakers());
  }

  /** A bin without a question: the speaker itself brings it back. */
  removeBlueDeviceLocalStorage(businessId: string): void {
    void this.devices.showLocalDevices(bluetoothGroupId, removeSpeaker(businessId));
  }
}

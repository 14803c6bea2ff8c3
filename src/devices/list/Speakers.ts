/** The category of Bluetooth speakers. They are stored on this phone, and the back end doesn't know them. */
import { bluetoothGroupId, type UserDeviceClassify } from '../../accounts/categories';
import { t } from '../../shell/i18n';
import { removeStoredSpeaker, loadStoredSpeakers } from '../kit/phone/storedSpeakers';
import type { Devices } from './Devices';

export const createSpeakerCategory = (): UserDeviceClassify => ({
  businessId: bluetoothGroupId,
  name: t('WODESHEBEI我的蓝牙设备'),
});

export class Speakers {
  constructor(private readonly devices: Devices) {}

  showSpeakers(): Promise<void> {
    return this.devices.showLocalDevices(bluetoothGroupId, loadStoredSpeakers());
  }

  /** Removes a speaker without asking: if the user connects to the speaker again, it is added again. */
  removeBlueDeviceLocalStorage(businessId: string): void {
    void this.devices.showLocalDevices(bluetoothGroupId, removeStoredSpeaker(businessId));
  }
}

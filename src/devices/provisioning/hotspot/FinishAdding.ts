/** Registers a module that has already joined the Wi-Fi network. The phone must be connected to the same network. */
import { Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { keepChinese, t } from '../../../shell/i18n';
import { createUserDevice, type NewDevice, registrationEndpoint } from '../registration/registrationRequests';
import { getCurrentSsid } from '../wifi/ssid';

export class FinishAdding extends Screen<NewDevice & { wifiSSID: string }> {
  /** "Save device": registers the module with the back end. */
  async saveSheBei(): Promise<void> {
    const { fenLeiNumber = '', nickName = '', macAddress, wifiSSID } = this.params;
    if (!macAddress) return this.toast(t('SC1000177'));
    const ssid = await getCurrentSsid();
    if (ssid === null) return this.toast(t('SC1000117'));
    if (ssid !== wifiSSID) return this.toast(keepChinese('wifi不匹配'));
    const answer = await createUserDevice(this, { fenLeiNumber, nickName, macAddress }, '"');
    if (!this.showResult(registrationEndpoint, answer)) return;
    emit('goBackTwo');
    this.navigation.close();
  }
}

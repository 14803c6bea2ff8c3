/** Registers a module that has its network already, once the phone is on that network too. */
import { Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { keepChinese, t } from '../../../shell/i18n';
import { createUserDevice, type NewDevice } from '../registration/registration';
import { currentSsid } from '../wifi/ssid';

export class FinishAdding extends Screen<NewDevice & { wifiSSID: string }> {
  async saveSheBei(): Promise<void> {
    const { fenLeiNumber = '', nickName = '', macAddress, wifiSSID } = this.params;
    if (!macAddress) return this.toast(t('SC1000177'));
    const ssid = await currentSsid();
    if (ssid === null) return this.toast(t('SC1000117'));
    if (ssid !== wifiSSID) return this.toast(keepChinese('wifi不匹配'));
    const answer = await createUserDevice(this, { fenLeiNumber, nickName, macAddress }, '"');
    if (!answer?.success) return this.toast(answer?.errorMsg?.[0]);
    this.toast(answer.successMsg?.[0]);
    emit('goBackTwo');
    this.navigation.close();
  }
}

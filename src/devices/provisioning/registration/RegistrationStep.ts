/** The base class of screens where the user names a new device, and which register it when its MAC address is known. */
import { Screen, observableState } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { reloadDeviceList } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import type { NetworkParams } from '../params';
import type { Naming } from './Naming';
import { createUserDevice, registrationEndpoint, showCategoryInDeviceList } from './registrationRequests';

export abstract class RegistrationStep extends Screen<NetworkParams> {
  abstract readonly naming: Naming;
  readonly result = observableState({
    /** Whether the device was added. */
    lianJieWanCheng: false,
    /** The success message of the back end. */
    chengGongMsg: '',
  });
  protected macAddress = '';
  /** The running registration. If the user dismisses the overlay and taps again, the app waits for this one. */
  protected pendingRegistration: Promise<void> | undefined;
  /** Whether there was no response to the last registration. The device is on the Wi-Fi, but maybe in no account. */
  protected isRegistrationLost = false;

  protected override onOpen(): void {
    this.listen('goBackTwo', () => this.navigation.close());
    this.naming.onScreenOpen();
  }

  protected override onClose(): void {
    reloadDeviceList();
  }

  /** "Save device": registers the device, and shows an overlay meanwhile. */
  protected saveSheBei(): Promise<void> {
    this.pendingRegistration ??= this.registerDevice().finally(() => (this.pendingRegistration = undefined));
    return this.runWithOverlay(() => this.pendingRegistration!);
  }

  private async registerDevice(): Promise<void> {
    const answer = await createUserDevice(this, { ...this.naming.nameAndCategory, macAddress: this.macAddress }, '"');
    this.isRegistrationLost = !answer;
    // Not a toast: the search for the device takes long, so the user may be looking away.
    if (!answer) return alert('', t('未收到答复'));
    if (this.showResult(registrationEndpoint, answer)) {
      this.result.chengGongMsg = answer.successMsg?.[0] ?? '';
      this.result.lianJieWanCheng = true;
    }
    void showCategoryInDeviceList(this.params, this.naming.state.fenLeiRowData);
  }

  /** Returns to the form. The name and the category stay filled in. */
  addAnother(): void {
    this.result.lianJieWanCheng = false;
  }
}

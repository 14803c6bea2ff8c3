/** The screen that shares a device with another account. */
import { removeWhitespace, joinAccount, mobileDialCode } from '../../../accounts/account';
import { countryNameForDialCode } from '../../../accounts/forms/countries';
import { Screen, observableState } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { request } from '../../../shell/backEnd/rest';
import { managementEndpoints } from '../managementEndpoints';

interface Params {
  /** The device's name. */
  nickName: string;
  /** The device's id. */
  sheBeiBusinessId: string;
}

export class AddShare extends Screen<Params> {
  state = observableState({
    /** The typed phone number or email address. */
    phonePad: '',
    /** The selected dial code. */
    textQuHaoInputValue: mobileDialCode,
    /** The country of the selected dial code. */
    textQuHaoInputName: countryNameForDialCode(mobileDialCode) ?? '',
    /** Whether the country picker is open. */
    modalShow: false,
  });

  get isPhoneNumber(): boolean {
    return this.state.textQuHaoInputValue === mobileDialCode;
  }

  /**
   * "Add a recipient": shares the device. If the screen closes before the response arrives, the user still sees the
   * result, and the list of recipients reloads.
   */
  xinZengFenXiangRen() {
    const { phonePad, textQuHaoInputValue: dialCode } = this.state;
    const account = removeWhitespace(phonePad);
    if (!account) return this.toast(t('SC100034'));
    const values = { businessId: this.params.sheBeiBusinessId, shareUserPhone: joinAccount({ dialCode, account }) };
    return this.runWithOverlay(async () => {
      const answer = await request(managementEndpoints.createDeviceShare, values).catch(() =>
        alert('', t('未收到答复')),
      );
      if (!answer) return;
      const isShared = this.showResult(managementEndpoints.createDeviceShare, answer);
      if (!isShared) return;
      emit('getSheBeiFenXiangToRen');
      // When the list of recipients closes, it makes the device's screen reload. It may have closed already, so do that
      // here.
      if (!this.isOpen) emit('refSheBeiFenXiangToRen');
      // Stay open if the user has dismissed the overlay and typed another account.
      if (phonePad === this.state.phonePad) this.navigation.close();
    });
  }
}

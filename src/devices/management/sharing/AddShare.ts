/** Shares a device with one more account. */
import { withoutSpaces, joinAccount, mobileDialCode } from '../../../accounts/account';
import { countryName } from '../../../accounts/forms/countries';
import { Screen, observableState } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { request } from '../../../shell/backEnd/rest';
import { managementEndpoints } from '../calls';

interface Params {
  nickName: string;
  sheBeiBusinessId: string;
}

export class AddShare extends Screen<Params> {
  state = observableState({
    /** The number or address as it was typed. */
    phonePad: '',
    textQuHaoInputValue: mobileDialCode,
    textQuHaoInputName: countryName(mobileDialCode) ?? '',
    modalShow: false,
  });

  get isPhoneNumber(): boolean {
    return this.state.textQuHaoInputValue === mobileDialCode;
  }

  /** Whoever leaves before the answer still learns of it, and the list of shares does too. */
  xinZengFenXiangRen() {
    const { phonePad, textQuHaoInputValue: dialCode } = this.state;
    const account = withoutSpaces(phonePad);
    if (!account) return this.toast(t('SC100034'));
    const values = { businessId: this.params.sheBeiBusinessId, shareUserPhone: joinAccount({ dialCode, account }) };
    return this.runWithOverlay(async () => {
      const answer = await request(managementEndpoints.createDeviceShare, values).catch((error: unknown) =>
        alert('', String(error)),
      );
      if (!answer) return;
      this.toast((answer.success ? answer.successMsg : answer.errorMsg)?.[0]);
      if (!answer.success) return;
      emit('getSheBeiFenXiangToRen');
      // The list, which would tell the device's page, may have closed too.
      if (!this.isOpen) emit('refSheBeiFenXiangToRen');
      // Whoever has taken the cover away may be typing the next account.
      if (phonePad === this.state.phonePad) this.navigation.close();
    });
  }
}

/** Shares a device with one more account. */
import { bareAccount, joinAccount, numberCode } from '../../../accounts/account';
import { countryName } from '../../../accounts/forms/countries';
import { Screen, watched } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { request } from '../../../shell/backEnd/rest';
import { calls } from '../calls';

interface Params {
  nickName: string;
  sheBeiBusinessId: string;
}

export class AddShare extends Screen<Params> {
  state = watched({
    /** The number or address as it was typed. */
    phonePad: '',
    textQuHaoInputValue: numberCode,
    textQuHaoInputName: countryName(numberCode) ?? '',
    modalShow: false,
  });

  get isNumber(): boolean {
    return this.state.textQuHaoInputValue === numberCode;
  }

  /** Whoever leaves before the answer still learns of it, and the list of shares does too. */
  xinZengFenXiangRen() {
    const { phonePad, textQuHaoInputValue: dialCode } = this.state;
    const account = bareAccount(phonePad);
    if (!account) return this.toast(t('SC100034'));
    const values = { businessId: this.params.sheBeiBusinessId, shareUserPhone: joinAccount({ dialCode, account }) };
    return this.order(async () => {
      const answer = await request(calls.createDeviceShare, values).catch((error: unknown) => alert('', String(error)));
      if (!answer) return;
      this.toast((answer.success ? answer.successMsg : answer.errorMsg)?.[0]);
      if (!answer.success) return;
      emit('getSheBeiFenXiangToRen');
      // The list, which would tell the device's page, may have closed too.
      if (!this.isOpen) emit('refSheBeiFenXiangToRen');
      // Whoever has taken the cover away may be typing the next account.
      if (phonePad === this.state.phonePad) this.place.close();
    });
  }
}

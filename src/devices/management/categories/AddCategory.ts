/** Makes a new category. */
import { categoryCalls } from '../../../accounts/categories';
import { Screen, watched } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';

export class AddCategory extends Screen {
  state = watched({ xinJianSheBeiMingCheng: '' });
  /** It stands, and the form is about to close. */
  private isMade = false;

  protected override tellBelow() {
    emit('refFenLeiGuanLi');
    emit('refSheBeiFenLei');
  }

  async tianJiaXinFenLei() {
    const name = this.state.xinJianSheBeiMingCheng;
    if (this.isMade) return;
    if (!name) return this.toast(t('SC1000119'));
    const answer = await this.callToChange(categoryCalls.createUserDeviceClassify, { name });
    if (!answer) return;
    this.isMade = true;
    this.toast(answer.successMsg?.[0]);
    this.later(1000, () => this.place.close());
  }
}

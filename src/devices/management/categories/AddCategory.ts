/** Makes a new category. */
import { categoryCalls } from '../../../accounts/categories';
import { Screen, watched } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';

export class AddCategory extends Screen {
  state = watched({ xinJianSheBeiMingCheng: '' });

  protected override tellBelow() {
    emit('refFenLeiGuanLi');
    emit('refSheBeiFenLei');
  }

  tianJiaXinFenLei() {
    const name = this.state.xinJianSheBeiMingCheng;
    if (!name) return this.toast(t('SC1000119'));
    return this.order(async () => {
      const answer = await this.callToChange(categoryCalls.createUserDeviceClassify, { name });
      if (!answer) return;
      this.toast(answer.successMsg?.[0]);
      await this.closeIn(1000, () => name === this.state.xinJianSheBeiMingCheng);
    });
  }
}

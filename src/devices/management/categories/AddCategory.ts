/** The screen that creates a category. */
import { categoryEndpoints } from '../../../accounts/categories';
import { Screen, observableState } from '../../../navigation/Screen';
import { emit, reloadDeviceList } from '../../../shell/events';
import { t } from '../../../shell/i18n';

export class AddCategory extends Screen {
  state = observableState({
    /** The name of the new category. */
    xinJianSheBeiMingCheng: '',
  });

  protected override notifyScreensBelow() {
    emit('refFenLeiGuanLi');
    reloadDeviceList();
  }

  /** Creates the category, then closes the screen. */
  tianJiaXinFenLei() {
    const name = this.state.xinJianSheBeiMingCheng;
    if (!name) return this.toast(t('SC1000119'));
    return this.runWithOverlay(async () => {
      const answer = await this.requestOrShowError(categoryEndpoints.createUserDeviceClassify, { name });
      if (!answer) return;
      this.toast(answer.successMsg?.[0]);
      await this.closeAfter(1000, () => name === this.state.xinJianSheBeiMingCheng);
    });
  }
}

/** Makes a category on the way, where devices are put into one. */
import { categoryEndpoints } from '../../../accounts/categories';
import { type Screen, observableState } from '../../../navigation/Screen';
import type { ApiResult } from '../../../shell/backEnd/rest';
import { t, type TextKey } from '../../../shell/i18n';

export class NewCategory {
  readonly state = observableState({ tianJiaXinFenLei: false, xinJianSheBeiMingCheng: '' });

  constructor(
    private readonly screen: Screen,
    /** What the screen goes on with. It opens nothing by itself for a user who no longer waits for it. */
    private readonly onCreated: (isAwaited: () => boolean) => unknown,
    private readonly createCategory = (name: string): Promise<ApiResult | undefined> =>
      screen.changeOrShowRefusal(categoryEndpoints.createUserDeviceClassify, { name }),
    private readonly nameMissingKey: TextKey = 'SC1000119',
  ) {}

  openDialog(): void {
    this.state.tianJiaXinFenLei = true;
  }

  tianJiaXinFenLei(): Promise<void> | void {
    const { state } = this;
    const name = state.xinJianSheBeiMingCheng;
    if (!name) return this.screen.toast(t(this.nameMissingKey));
    state.tianJiaXinFenLei = false;
    return this.screen.runWithOverlay(async isStillWaiting => {
      // A refused name stays, to be mended.
      if (!(await this.createCategory(name))) return;
      // Whoever has taken the cover away may be typing the next one.
      if (name === state.xinJianSheBeiMingCheng) state.xinJianSheBeiMingCheng = '';
      await this.onCreated(isStillWaiting);
    });
  }
}

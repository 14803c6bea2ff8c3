/** Makes a category on the way, where devices are put into one. */
import { categoryCalls } from '../../../accounts/categories';
import { type Screen, watched } from '../../../navigation/Screen';
import type { ApiResult } from '../../../shell/backEnd/rest';
import { t, type TextKey } from '../../../shell/i18n';

export class NewCategory {
  readonly state = watched({ tianJiaXinFenLei: false, xinJianSheBeiMingCheng: '' });

  constructor(
    private readonly screen: Screen,
    /** What the screen goes on with. It opens nothing by itself for a user who no longer waits for it. */
    private readonly made: (isAwaited: () => boolean) => unknown,
    private readonly make = (name: string): Promise<ApiResult | undefined> =>
      screen.callToChange(categoryCalls.createUserDeviceClassify, { name }),
    private readonly nameMissing: TextKey = 'SC1000119',
  ) {}

  ask(): void {
    this.state.tianJiaXinFenLei = true;
  }

  tianJiaXinFenLei(): Promise<void> | void {
    const { state } = this;
    const name = state.xinJianSheBeiMingCheng;
    if (!name) return this.screen.toast(t(this.nameMissing));
    state.tianJiaXinFenLei = false;
    return this.screen.order(async isAwaited => {
      // A refused name stays, to be mended.
      if (!(await this.make(name))) return;
      // Whoever has taken the cover away may be typing the next one.
      if (name === state.xinJianSheBeiMingCheng) state.xinJianSheBeiMingCheng = '';
      await this.made(isAwaited);
    });
  }
}

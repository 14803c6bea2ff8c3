/** Makes a category on the way, where devices are put into one. */
import { categoryCalls } from '../../../accounts/categories';
import { type Screen, watched } from '../../../navigation/Screen';
import type { ApiResult } from '../../../shell/backEnd/rest';
import { t, type TextKey } from '../../../shell/i18n';

export class NewCategory {
  readonly state = watched({ tianJiaXinFenLei: false, xinJianSheBeiMingCheng: '' });

  constructor(
    private readonly screen: Screen,
    /** What the screen goes on with. Nobody waits for it: the next category can be made meanwhile. */
    private readonly made: () => unknown,
    private readonly make = (name: string): Promise<ApiResult | undefined> =>
      screen.callToChange(categoryCalls.createUserDeviceClassify, { name }),
    private readonly nameMissing: TextKey = 'SC1000119',
  ) {}

  ask(): void {
    this.state.tianJiaXinFenLei = true;
  }

  async tianJiaXinFenLei(): Promise<void> {
    const name = this.state.xinJianSheBeiMingCheng;
    if (!name) return this.screen.toast(t(this.nameMissing));
    // On a slow line the next name is typed before this one has its answer.
    Object.assign(this.state, { tianJiaXinFenLei: false, xinJianSheBeiMingCheng: '' });
    if (await this.make(name)) this.made();
    else this.state.xinJianSheBeiMingCheng ||= name;
  }
}

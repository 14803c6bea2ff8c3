/** Creates a new category while the user is choosing a category for a device. */
import { categoryEndpoints } from '../../../accounts/categories';
import { type Screen, observableState } from '../../../navigation/Screen';
import type { ApiResult } from '../../../shell/backEnd/rest';
import { t, type TextKey } from '../../../shell/i18n';

export class NewCategory {
  readonly state = observableState({
    /** Whether the dialog that asks for the name is open. */
    tianJiaXinFenLei: false,
    /** The name that the user has typed for the new category. */
    xinJianSheBeiMingCheng: '',
  });

  constructor(
    private readonly screen: Screen,
    /**
     * Runs when the category was created. `isStillWaiting` returns `false` if the user has closed the overlay
     * meanwhile. The screen must then not open anything by itself.
     */
    private readonly onCreated: (isStillWaiting: () => boolean) => unknown,
    private readonly createCategory = (name: string): Promise<ApiResult | undefined> =>
      screen.requestOrShowError(categoryEndpoints.createUserDeviceClassify, { name }),
    /** The toast for an empty name. */
    private readonly nameMissingKey: TextKey = 'SC1000119',
  ) {}

  openDialog(): void {
    this.state.tianJiaXinFenLei = true;
  }

  /** Creates a category with the typed name. */
  tianJiaXinFenLei(): Promise<void> | void {
    const { state } = this;
    const name = state.xinJianSheBeiMingCheng;
    if (!name) return this.screen.toast(t(this.nameMissingKey));
    state.tianJiaXinFenLei = false;
    return this.screen.runWithOverlay(async isStillWaiting => {
      // If the back end rejects the name, keep it, so that the user can correct it.
      if (!(await this.createCategory(name))) return;
      // The user may have dismissed the overlay and typed another name.
      if (name === state.xinJianSheBeiMingCheng) state.xinJianSheBeiMingCheng = '';
      await this.onCreated(isStillWaiting);
    });
  }
}

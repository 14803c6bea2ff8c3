/** The form for the name and the category of a new device. */
import { parseCategories, canAddDevicesTo, type UserDeviceClassify } from '../../../accounts/categories';
import { type Screen, observableState } from '../../../navigation/Screen';
import { keyboard } from '../../../platform/input/keyboard';
import { globals } from '../../../shell/globals';
import { t } from '../../../shell/i18n';
import { NewCategory } from '../../kit/binding/NewCategory';
import type { NetworkParams } from '../params';
import { categoryListEndpoint, createNewCategoryEndpoint, type Quote } from './registrationRequests';

/** Returns four random letters and digits. */
export const randomString = (): string => Math.random().toString(36).slice(2, 6).padEnd(4, '0');

export class Naming {
  readonly state = observableState({
    /** The device's name. */
    tianJiaSheBeiMingCheng: '',
    /** The id of the selected category. */
    fenLeiNumber: '',
    /** The name of the selected category. */
    fenLeiName: '',
    /** The categories to choose from. */
    sheBeiFenLeiData: [] as UserDeviceClassify[],
    /** Whether the dialog with these categories is open. */
    isAddFenLei: false,
    isKeyBoardShow: false,
    /** The category that was selected in this form. `undefined` while the category of the device list is selected. */
    fenLeiRowData: undefined as UserDeviceClassify | undefined,
  });
  /** Creates a new category. Afterwards, the dialog with the categories opens again. */
  readonly newCategory: NewCategory;

  constructor(
    private readonly screen: Screen<NetworkParams>,
    quote: Quote,
    defaultName: string,
  ) {
    this.state.tianJiaSheBeiMingCheng = defaultName;
    this.newCategory = new NewCategory(
      screen,
      isStillWaiting => this.openPicker(isStillWaiting),
      name => screen.requestOrShowError(createNewCategoryEndpoint(name, quote)),
      'SC1000102',
    );
    const listedCategory = { businessId: globals.dangQainFenZuId, name: globals.dangQainFenZuName };
    if (listedCategory.businessId && canAddDevicesTo(listedCategory)) this.setCategory(listedCategory);
    // Restore the previous input if the user has gone back to the Wi-Fi form, and keep the new input for the next time.
    const { naming = {} } = screen.params;
    Object.assign(this.state, naming.state, { isAddFenLei: false, isKeyBoardShow: false });
    naming.state = this.state;
  }

  /** The screen calls this in its `onOpen`. */
  onScreenOpen(): void {
    this.screen.addCleanup(keyboard.onVisibilityChange(isVisible => (this.state.isKeyBoardShow = isVisible)));
    void this.initSheBeiFenLei();
  }

  get nameAndCategory() {
    const { fenLeiNumber, tianJiaSheBeiMingCheng: nickName, fenLeiRowData } = this.state;
    return { fenLeiNumber, nickName, fenLeiRowData };
  }

  /** Returns whether the name and the category are set. If not, a toast says what is missing. */
  ensureNameAndCategory(): boolean {
    const { fenLeiNumber, nickName } = this.nameAndCategory;
    if (nickName && fenLeiNumber) return true;
    this.screen.toast(t(nickName ? 'SC100093' : 'SC100092'));
    return false;
  }

  private async loadCategories(): Promise<UserDeviceClassify[] | undefined> {
    const answer = await this.screen.loadOrShowError(categoryListEndpoint);
    if (!answer) return undefined;
    const categories = parseCategories(answer.result);
    this.state.sheBeiFenLeiData = categories;
    return categories;
  }

  /** Loads the categories. Selects the first one if none is selected. */
  private async initSheBeiFenLei(): Promise<void> {
    const categories = await this.loadCategories();
    const firstCategory = categories?.[0];
    if (!firstCategory || this.state.fenLeiNumber) return;
    this.state.fenLeiRowData = firstCategory;
    this.setCategory(firstCategory);
  }

  /** Reloads the categories and opens the dialog to choose one. */
  getSheBeiFenLei(): Promise<void> {
    return this.screen.runWithOverlay(isStillWaiting => this.openPicker(isStillWaiting));
  }

  private async openPicker(isStillWaiting: () => boolean): Promise<void> {
    const categories = await this.loadCategories();
    if (categories && isStillWaiting()) this.state.isAddFenLei = true;
  }

  /** Selects a category and closes the dialog. */
  selectFenLei(category: UserDeviceClassify): void {
    this.state.fenLeiRowData = category;
    this.setCategory(category);
    this.state.isAddFenLei = false;
  }

  private setCategory({ businessId, name }: UserDeviceClassify): void {
    this.state.fenLeiNumber = businessId;
    this.state.fenLeiName = name;
  }

  openNewCategoryDialog(): void {
    this.state.isAddFenLei = false;
    this.newCategory.openDialog();
  }
}

/** The name and the category of the new device. */
import { parseCategories, canHoldDevices, type UserDeviceClassify } from '../../../accounts/categories';
import { type Screen, observableState } from '../../../navigation/Screen';
import { keyboard } from '../../../platform/input/keyboard';
import { globals } from '../../../shell/globals';
import { t } from '../../../shell/i18n';
import { NewCategory } from '../../kit/binding/NewCategory';
import type { NetworkParams } from '../params';
import { categoryListEndpoint, newCategoryEndpoint, type Quote } from './registration';

export const randomString = (): string => Math.random().toString(36).slice(2, 6).padEnd(4, '0');

export class Naming {
  readonly state = observableState({
    tianJiaSheBeiMingCheng: '',
    fenLeiNumber: '',
    fenLeiName: '',
    sheBeiFenLeiData: [] as UserDeviceClassify[],
    isAddFenLei: false,
    isKeyBoardShow: false,
    /** Only one that was picked here, by the user or as the first: the device list shows the other already. */
    fenLeiRowData: undefined as UserDeviceClassify | undefined,
  });
  /** When it stands the picker opens again, and the user chooses. */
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
      name => screen.requestOrShowRefusal(newCategoryEndpoint(name, quote)),
      'SC1000102',
    );
    const listedCategory = { businessId: globals.dangQainFenZuId, name: globals.dangQainFenZuName };
    if (listedCategory.businessId && canHoldDevices(listedCategory)) this.showCategory(listedCategory);
    const { naming = {} } = screen.params;
    Object.assign(this.state, naming.state, { isAddFenLei: false, isKeyBoardShow: false });
    naming.state = this.state;
  }

  open(): void {
    this.screen.addCleanup(keyboard.onVisibilityChange(isVisible => (this.state.isKeyBoardShow = isVisible)));
    void this.initSheBeiFenLei();
  }

  get nameAndCategory() {
    const { fenLeiNumber, tianJiaSheBeiMingCheng: nickName, fenLeiRowData } = this.state;
    return { fenLeiNumber, nickName, fenLeiRowData };
  }

  /** Tells the user what is missing. */
  checkComplete(): boolean {
    const { fenLeiNumber, nickName } = this.nameAndCategory;
    if (nickName && fenLeiNumber) return true;
    this.screen.toast(t(nickName ? 'SC100093' : 'SC100092'));
    return false;
  }

  private async loadCategories(): Promise<UserDeviceClassify[] | undefined> {
    const answer = await this.screen.loadOrShowRefusal(categoryListEndpoint);
    return answer && (this.state.sheBeiFenLeiData = parseCategories(answer.result));
  }

  private async initSheBeiFenLei(): Promise<void> {
    const first = (await this.loadCategories())?.[0];
    if (first && !this.state.fenLeiNumber) this.showCategory((this.state.fenLeiRowData = first));
  }

  getSheBeiFenLei(): Promise<void> {
    return this.screen.runWithOverlay(isStillWaiting => this.openPicker(isStillWaiting));
  }

  private async openPicker(isStillWaiting: () => boolean): Promise<void> {
    if ((await this.loadCategories()) && isStillWaiting()) this.state.isAddFenLei = true;
  }

  selectFenLei(category: UserDeviceClassify): void {
    this.showCategory((this.state.fenLeiRowData = category));
    this.state.isAddFenLei = false;
  }

  private showCategory({ businessId, name }: UserDeviceClassify): void {
    this.state.fenLeiNumber = businessId;
    this.state.fenLeiName = name;
  }

  openNewCategoryDialog(): void {
    this.state.isAddFenLei = false;
    this.newCategory.openDialog();
  }
}

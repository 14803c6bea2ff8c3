/** The name and the category of the new device. */
import { categoriesOf, takesDevices, type UserDeviceClassify } from '../../../accounts/categories';
import { type Screen, watched } from '../../../navigation/Screen';
import { keyboard } from '../../../platform/input/keyboard';
import { globals } from '../../../shell/globals';
import { t } from '../../../shell/i18n';
import { NewCategory } from '../../kit/binding/NewCategory';
import type { NetworkParams } from '../params';
import { categoryList, newCategory, type Quote } from './registration';

export const randomString = (): string => Math.random().toString(36).slice(2, 6).padEnd(4, '0');

export class Naming {
  readonly state = watched({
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
    name: string,
  ) {
    this.state.tianJiaSheBeiMingCheng = name;
    this.newCategory = new NewCategory(
      screen,
      isAwaited => this.offer(isAwaited),
      typed => screen.call(newCategory(typed, quote)),
      'SC1000102',
    );
    const shown = { businessId: globals.dangQainFenZuId, name: globals.dangQainFenZuName };
    if (shown.businessId && takesDevices(shown)) this.show(shown);
    const { naming = {} } = screen.params;
    Object.assign(this.state, naming.state, { isAddFenLei: false, isKeyBoardShow: false });
    naming.state = this.state;
  }

  open(): void {
    this.screen.own(keyboard.onShown(shown => (this.state.isKeyBoardShow = shown)));
    void this.initSheBeiFenLei();
  }

  get chosen() {
    const { fenLeiNumber, tianJiaSheBeiMingCheng: nickName, fenLeiRowData } = this.state;
    return { fenLeiNumber, nickName, fenLeiRowData };
  }

  /** Tells the user what is missing. */
  isComplete(): boolean {
    const { fenLeiNumber, nickName } = this.chosen;
    if (nickName && fenLeiNumber) return true;
    this.screen.toast(t(nickName ? 'SC100093' : 'SC100092'));
    return false;
  }

  private async load(): Promise<UserDeviceClassify[] | undefined> {
    const answer = await this.screen.callToRead(categoryList);
    return answer && (this.state.sheBeiFenLeiData = categoriesOf(answer.result));
  }

  private async initSheBeiFenLei(): Promise<void> {
    const first = (await this.load())?.[0];
    if (first && !this.state.fenLeiNumber) this.show((this.state.fenLeiRowData = first));
  }

  getSheBeiFenLei(): Promise<void> {
    return this.screen.order(isAwaited => this.offer(isAwaited));
  }

  private async offer(isAwaited: () => boolean): Promise<void> {
    if ((await this.load()) && isAwaited()) this.state.isAddFenLei = true;
  }

  selectFenLei(category: UserDeviceClassify): void {
    this.show((this.state.fenLeiRowData = category));
    this.state.isAddFenLei = false;
  }

  private show({ businessId, name }: UserDeviceClassify): void {
    this.state.fenLeiNumber = businessId;
    this.state.fenLeiName = name;
  }

  askForNewCategory(): void {
    this.state.isAddFenLei = false;
    this.newCategory.ask();
  }
}

/** Puts a device into another category, which may be made on the way. */
import { categoriesOf, categoryCalls, type UserDeviceClassify } from '../../accounts/categories';
import { type Screen, watched } from '../../navigation/Screen';
import { t } from '../../shell/i18n';
import type { Endpoint } from '../../shell/backEnd/rest';
import type { DeviceRecord } from '../record';

const updateUserDeviceClassifyId = {
  path: '/api/userDevice/updateUserDeviceClassifyId',
  params: ['businessId', 'userClassifyBusinessId'],
  alerts: 'ERR00020',
} satisfies Endpoint;

export class MoveDevice {
  readonly state = watched({ selectFenLeiVisable: false, tianJiaXinFenLei: false, xinJianSheBeiMingCheng: '' });
  private dangQianYiDongSheBei = '';

  constructor(
    private readonly screen: Screen,
    private readonly list: {
      categoriesCame(categories: UserDeviceClassify[]): void;
      deviceMoved(): void;
      categoryMade(): void;
    },
  ) {}

  /** Asks where to, as soon as the categories are there. */
  async getSheBeiFenLei({ businessId }: DeviceRecord): Promise<void> {
    this.dangQianYiDongSheBei = businessId;
    const answer = await this.screen.call(categoryCalls.getAllUserDeviceClassify);
    if (!answer) return;
    this.list.categoriesCame(categoriesOf(answer.result));
    this.state.selectFenLeiVisable = true;
  }

  async selectFenLei({ businessId: userClassifyBusinessId }: UserDeviceClassify): Promise<void> {
    this.state.selectFenLeiVisable = false;
    const values = { businessId: this.dangQianYiDongSheBei, userClassifyBusinessId };
    const answer = await this.screen.call(updateUserDeviceClassifyId, values);
    if (!answer) return;
    this.screen.toast(answer.successMsg?.[0]);
    this.list.deviceMoved();
  }

  newCategory(): void {
    this.state.selectFenLeiVisable = false;
    this.state.tianJiaXinFenLei = true;
  }

  /** The device stays where it is: the user begins again. */
  async tianJiaXinFenLei(): Promise<void> {
    const name = this.state.xinJianSheBeiMingCheng;
    if (!name) return this.screen.toast(t('SC1000119'));
    this.state.tianJiaXinFenLei = false;
    if (!(await this.screen.call(categoryCalls.createUserDeviceClassify, { name }))) return;
    this.state.xinJianSheBeiMingCheng = '';
    this.list.categoryMade();
  }
}

/** Puts a device into another category. */
import { categoriesOf, categoryCalls, type UserDeviceClassify } from '../../accounts/categories';
import { type Screen, watched } from '../../navigation/Screen';
import type { Endpoint } from '../../shell/backEnd/rest';
import { NewCategory } from '../kit/binding/NewCategory';
import type { DeviceRecord } from '../record';

const updateUserDeviceClassifyId = {
  path: '/api/userDevice/updateUserDeviceClassifyId',
  params: ['businessId', 'userClassifyBusinessId'],
  alerts: 'ERR00020',
} satisfies Endpoint;

export class MoveDevice {
  readonly state = watched({ selectFenLeiVisable: false });
  /** The device stays where it is: the user begins again. */
  readonly newCategory: NewCategory;
  private dangQianYiDongSheBei = '';

  constructor(
    private readonly screen: Screen,
    private readonly list: {
      categoriesCame(categories: UserDeviceClassify[]): void;
      deviceMoved(): void;
      categoryMade(): void;
    },
  ) {
    this.newCategory = new NewCategory(screen, () => list.categoryMade());
  }

  /** Asks where to, as soon as the categories are there. */
  getSheBeiFenLei({ businessId }: DeviceRecord): Promise<void> {
    return this.screen.order(async isAwaited => {
      const answer = await this.screen.callToRead(categoryCalls.getAllUserDeviceClassify);
      if (!answer) return;
      this.list.categoriesCame(categoriesOf(answer.result));
      if (!isAwaited()) return;
      this.dangQianYiDongSheBei = businessId;
      this.state.selectFenLeiVisable = true;
    });
  }

  selectFenLei({ businessId: userClassifyBusinessId }: UserDeviceClassify): Promise<void> {
    this.state.selectFenLeiVisable = false;
    const values = { businessId: this.dangQianYiDongSheBei, userClassifyBusinessId };
    return this.screen.order(async () => {
      const answer = await this.screen.call(updateUserDeviceClassifyId, values);
      if (!answer) return;
      this.screen.toast(answer.successMsg?.[0]);
      this.list.deviceMoved();
    });
  }
}

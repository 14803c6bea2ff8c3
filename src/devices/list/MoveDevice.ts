/** Puts a device into another category. */
import { parseCategories, categoryEndpoints, type UserDeviceClassify } from '../../accounts/categories';
import { type Screen, observableState } from '../../navigation/Screen';
import type { Endpoint } from '../../shell/backEnd/rest';
import { NewCategory } from '../kit/binding/NewCategory';
import type { DeviceRecord } from '../record';

const updateUserDeviceClassifyId = {
  path: '/api/userDevice/updateUserDeviceClassifyId',
  params: ['businessId', 'userClassifyBusinessId'],
  alertOnFailure: 'ERR00020',
} satisfies Endpoint;

export class MoveDevice {
  readonly state = observableState({ selectFenLeiVisable: false });
  /** The device stays where it is: the user begins again. */
  readonly newCategory: NewCategory;
  private dangQianYiDongSheBei = '';

  constructor(
    private readonly screen: Screen,
    private readonly list: {
      onCategories(categories: UserDeviceClassify[]): void;
      onDeviceMoved(): void;
      onCategoryCreated(): void;
    },
  ) {
    this.newCategory = new NewCategory(screen, () => list.onCategoryCreated());
  }

  /** Asks where to, as soon as the categories are there. */
  getSheBeiFenLei({ businessId }: DeviceRecord): Promise<void> {
    return this.screen.runWithOverlay(async isStillWaiting => {
      const answer = await this.screen.loadOrShowRefusal(categoryEndpoints.getAllUserDeviceClassify);
      if (!answer) return;
      this.list.onCategories(parseCategories(answer.result));
      if (!isStillWaiting()) return;
      this.dangQianYiDongSheBei = businessId;
      this.state.selectFenLeiVisable = true;
    });
  }

  selectFenLei({ businessId: userClassifyBusinessId }: UserDeviceClassify): Promise<void> {
    this.state.selectFenLeiVisable = false;
    const values = { businessId: this.dangQianYiDongSheBei, userClassifyBusinessId };
    return this.screen.runWithOverlay(async () => {
      const answer = await this.screen.requestOrShowRefusal(updateUserDeviceClassifyId, values);
      if (!answer) return;
      this.screen.toast(answer.successMsg?.[0]);
      this.list.onDeviceMoved();
    });
  }
}

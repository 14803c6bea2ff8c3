/** Asks the user for a category, and moves a device there. */
import { parseCategories, categoryEndpoints, type UserDeviceClassify } from '../../accounts/categories';
import { type Screen, observableState } from '../../navigation/Screen';
import type { Endpoint } from '../../shell/backEnd/rest';
import { NewCategory } from '../kit/binding/NewCategory';
import type { DeviceRecord } from '../record';

const updateUserDeviceClassifyId = {
  path: '/api/userDevice/updateUserDeviceClassifyId',
  params: ['businessId', 'userClassifyBusinessId'],
  networkErrorAlert: 'ERR00020',
} satisfies Endpoint;

export class MoveDeviceDialog {
  readonly state = observableState({
    /** Whether the dialog with the categories is open. */
    selectFenLeiVisable: false,
  });
  /** Creates a category from this dialog. The device isn't moved then: the user has to open the dialog again. */
  readonly newCategory: NewCategory;
  /** The id of the device to move. */
  private dangQianYiDongSheBei = '';

  constructor(
    private readonly screen: Screen,
    private readonly list: {
      onCategoriesLoaded(categories: UserDeviceClassify[]): void;
      onDeviceMoved(): void;
      onCategoryCreated(): void;
    },
  ) {
    this.newCategory = new NewCategory(screen, () => list.onCategoryCreated());
  }

  /** Loads the categories, then opens the dialog for this device. */
  getSheBeiFenLei({ businessId }: DeviceRecord): Promise<void> {
    return this.screen.runWithOverlay(async isStillWaiting => {
      const answer = await this.screen.loadOrShowError(categoryEndpoints.getAllUserDeviceClassify);
      if (!answer) return;
      this.list.onCategoriesLoaded(parseCategories(answer.result));
      if (!isStillWaiting()) return;
      this.dangQianYiDongSheBei = businessId;
      this.state.selectFenLeiVisable = true;
    });
  }

  /** Moves the device to the category that the user has chosen. */
  selectFenLei({ businessId: userClassifyBusinessId }: UserDeviceClassify): Promise<void> {
    this.state.selectFenLeiVisable = false;
    const values = { businessId: this.dangQianYiDongSheBei, userClassifyBusinessId };
    return this.screen.runWithOverlay(async () => {
      const answer = await this.screen.requestOrShowError(updateUserDeviceClassifyId, values);
      if (!answer) return;
      this.screen.toast(answer.successMsg?.[0]);
      this.list.onDeviceMoved();
    });
  }
}

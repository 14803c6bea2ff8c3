/** Moves or deletes any number of the account's devices at once. */
import type { UserDeviceClassify } from '../../../accounts/categories';
import { Screen, watched } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { NewCategory } from '../../kit/binding/NewCategory';
import { DeviceGroups, type Ticked } from './DeviceGroups';

export class ManageDevices extends Screen {
  groups = new DeviceGroups(this, () => this.tellBelow());
  /** What an open question is about: a late answer may take the ticks away meanwhile. */
  state = watched({ moving: undefined as Ticked | undefined, deleting: undefined as Ticked | undefined });
  newCategory = new NewCategory(this, isAwaited => this.offerNewCategory(isAwaited));

  protected override open() {
    void this.groups.getSheBeiFenLei();
  }

  protected override tellBelow() {
    emit('refGetSheBeiFenLei');
  }

  /** The devices are still ticked, and the user goes on where the category was missing. */
  private async offerNewCategory(isAwaited: () => boolean) {
    await this.groups.getSheBeiFenLei(false);
    const { xuanZhongDeviceList } = this.groups.state;
    if (isAwaited() && xuanZhongDeviceList.size) this.state.moving = xuanZhongDeviceList;
  }

  async yiDongSheBei(category: UserDeviceClassify) {
    const { moving } = this.state;
    this.state.moving = undefined;
    if (moving) await this.groups.yiDongSheBei(moving, category);
  }

  async shanChuSheBei() {
    const { deleting } = this.state;
    this.state.deleting = undefined;
    if (deleting) await this.groups.shanChuSheBei(deleting);
  }
}

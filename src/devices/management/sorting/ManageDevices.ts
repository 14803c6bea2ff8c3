/** Moves or deletes any number of the account's devices at once. */
import type { UserDeviceClassify } from '../../../accounts/categories';
import { Screen, watched } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { NewCategory } from '../../kit/binding/NewCategory';
import { DeviceGroups } from './DeviceGroups';

export class ManageDevices extends Screen {
  groups = new DeviceGroups(this, () => this.tellBelow());
  state = watched({ selectFenLeiVisable: false, shanChuSheBei: false });
  newCategory = new NewCategory(this, isAwaited => this.offerNewCategory(isAwaited));

  /** The names of the ticked devices. */
  get deleteSheBeiName(): string {
    return [...this.groups.state.xuanZhongDeviceList.values()].join(';');
  }

  protected override open() {
    void this.groups.getSheBeiFenLei();
  }

  protected override tellBelow() {
    emit('refGetSheBeiFenLei');
  }

  /** The devices are still ticked, and the user goes on where the category was missing. */
  private async offerNewCategory(isAwaited: () => boolean) {
    await this.groups.getSheBeiFenLei(false);
    if (isAwaited()) this.state.selectFenLeiVisable = true;
  }

  async yiDongSheBei(category: UserDeviceClassify) {
    this.state.selectFenLeiVisable = false;
    await this.groups.yiDongSheBei(category);
  }

  async shanChuSheBei() {
    this.state.shanChuSheBei = false;
    await this.groups.shanChuSheBei();
  }
}

/** Moves or deletes any number of the account's devices at once. */
import type { UserDeviceClassify } from '../../../accounts/categories';
import { Screen, observableState } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { NewCategory } from '../../kit/binding/NewCategory';
import { DeviceGroups, type SelectedDevices } from './DeviceGroups';

export class ManageDevices extends Screen {
  groups = new DeviceGroups(this, () => this.notifyScreensBelow());
  /** What an open question is about: a late answer may take the ticks away meanwhile. */
  state = observableState({
    devicesToMove: undefined as SelectedDevices | undefined,
    devicesToDelete: undefined as SelectedDevices | undefined,
  });
  newCategory = new NewCategory(this, isStillWaiting => this.offerNewCategory(isStillWaiting));

  protected override onOpen() {
    void this.groups.getSheBeiFenLei();
  }

  protected override notifyScreensBelow() {
    emit('refGetSheBeiFenLei');
  }

  /** The devices are still ticked, and the user goes on where the category was missing. */
  private async offerNewCategory(isStillWaiting: () => boolean) {
    await this.groups.getSheBeiFenLei(false);
    const { xuanZhongDeviceList } = this.groups.state;
    if (isStillWaiting() && xuanZhongDeviceList.size) this.state.devicesToMove = xuanZhongDeviceList;
  }

  async yiDongSheBei(category: UserDeviceClassify) {
    const { devicesToMove } = this.state;
    this.state.devicesToMove = undefined;
    if (devicesToMove) await this.groups.yiDongSheBei(devicesToMove, category);
  }

  async shanChuSheBei() {
    const { devicesToDelete } = this.state;
    this.state.devicesToDelete = undefined;
    if (devicesToDelete) await this.groups.shanChuSheBei(devicesToDelete);
  }
}

/** The screen for moving or deleting several devices of the account at once. */
import type { UserDeviceClassify } from '../../../accounts/categories';
import { Screen, observableState } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { NewCategory } from '../../kit/binding/NewCategory';
import { DeviceSelection, type SelectedDevices } from './DeviceSelection';

export class ManageDevices extends Screen {
  selection = new DeviceSelection(this, () => this.notifyScreensBelow());
  /**
   * The devices that an open dialog will move or delete, or `undefined` while the dialog is closed. They are copies of
   * the selection, because a late response may clear the selection meanwhile.
   */
  state = observableState({
    devicesToMove: undefined as SelectedDevices | undefined,
    devicesToDelete: undefined as SelectedDevices | undefined,
  });
  newCategory = new NewCategory(this, isStillWaiting => this.reopenMoveDialog(isStillWaiting));

  protected override onOpen() {
    void this.selection.getSheBeiFenLei();
  }

  protected override notifyScreensBelow() {
    emit('refGetSheBeiFenLei');
  }

  /**
   * Reopens the dialog to move the selected devices, so that the user can choose the category that was just created.
   */
  private async reopenMoveDialog(isStillWaiting: () => boolean) {
    await this.selection.getSheBeiFenLei(false);
    const { xuanZhongDeviceList } = this.selection.state;
    if (isStillWaiting() && xuanZhongDeviceList.size) this.state.devicesToMove = xuanZhongDeviceList;
  }

  /** Moves the devices to the category that the user has chosen in the dialog. */
  async yiDongSheBei(category: UserDeviceClassify) {
    const { devicesToMove } = this.state;
    this.state.devicesToMove = undefined;
    if (devicesToMove) await this.selection.yiDongSheBei(devicesToMove, category);
  }

  /** Deletes the devices after the user has confirmed. */
  async shanChuSheBei() {
    const { devicesToDelete } = this.state;
    this.state.devicesToDelete = undefined;
    if (devicesToDelete) await this.selection.shanChuSheBei(devicesToDelete);
  }
}

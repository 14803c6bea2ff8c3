/** Moves devices from other categories to the category that the user is editing. */
import type { UserDeviceClassify } from '../../../accounts/categories';
import { Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { DeviceSelection } from './DeviceSelection';

export interface MoveDevicesParams {
  /** The category that the devices are moved to. */
  fenLeiData: UserDeviceClassify;
  /** Makes the previous screen reload its devices. */
  onMoved: () => void;
}

export class MoveDevices extends Screen<MoveDevicesParams> {
  selection = new DeviceSelection(this, () => {
    this.params.onMoved?.();
    // The screen of the category may have closed too, so reload the device list as well.
    emit('refGetSheBeiFenLei');
  });

  protected override onOpen() {
    void this.selection.getSheBeiFenLei();
  }

  /** Moves the selected devices. */
  async yiDongSheBei() {
    const { fenLeiData, onMoved } = this.params;
    if (fenLeiData) await this.selection.yiDongSheBei(this.selection.state.xuanZhongDeviceList, fenLeiData, onMoved);
  }
}

/** Moves devices of any category into the one that is being edited. */
import type { UserDeviceClassify } from '../../../accounts/categories';
import { Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { DeviceGroups } from './DeviceGroups';

export interface MoveDevicesParams {
  /** Where they go. */
  fenLeiData: UserDeviceClassify;
  /** Tells the screen below that its devices are out of date. */
  onMoved: () => void;
}

export class MoveDevices extends Screen<MoveDevicesParams> {
  groups = new DeviceGroups(this, () => {
    this.params.onMoved?.();
    // The category's page may have closed too.
    emit('refGetSheBeiFenLei');
  });

  protected override onOpen() {
    void this.groups.getSheBeiFenLei();
  }

  async yiDongSheBei() {
    const { fenLeiData, onMoved } = this.params;
    if (fenLeiData) await this.groups.yiDongSheBei(this.groups.state.xuanZhongDeviceList, fenLeiData, onMoved);
  }
}

/** Moves devices of any category into the one that is being edited. */
import type { UserDeviceClassify } from '../../../accounts/categories';
import { Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { DeviceGroups } from './DeviceGroups';

export interface MoveDevicesParams {
  /** Where they go. */
  fenLeiData: UserDeviceClassify;
  /** Tells the screen below that its devices are out of date. */
  moved: () => void;
}

export class MoveDevices extends Screen<MoveDevicesParams> {
  groups = new DeviceGroups(this, () => {
    this.params.moved?.();
    // The category's page may have closed too.
    emit('refGetSheBeiFenLei');
  });

  protected override open() {
    void this.groups.getSheBeiFenLei();
  }

  async yiDongSheBei() {
    const { fenLeiData, moved } = this.params;
    if (fenLeiData) await this.groups.yiDongSheBei(this.groups.state.xuanZhongDeviceList, fenLeiData, moved);
  }
}

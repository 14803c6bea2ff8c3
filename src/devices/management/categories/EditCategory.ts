/** One category: its name, the devices in it, and its end. */
import { categoryEndpoints, type UserDeviceClassify } from '../../../accounts/categories';
import { Screen, observableState } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { deviceEndpoints } from '../../kit/binding/deviceCalls';
import { readList } from '../../kit/lists/readList';
import { type DeviceRecord, parseDevices } from '../../record';
import { managementEndpoints } from '../calls';
import type { MoveDevicesParams } from '../sorting/MoveDevices';

interface Params {
  fenLeiData: UserDeviceClassify;
  /** The header's bin. */
  navigateCaoZuoPress: () => void;
}

export class EditCategory extends Screen<Params> {
  state = observableState({
    fenLeiData: this.params.fenLeiData ?? { businessId: '', name: '' },
    /** The name as it is being typed. */
    xiuGaiSheBeiFenLei: this.params.fenLeiData?.name ?? '',
    /** Missing until the back end has answered for the first time. */
    devices: undefined as DeviceRecord[] | undefined,
    isLost: false,
    shanChuFenLei: false,
    shanChuSheBei: false,
    /** The device that is to be deleted, once that is confirmed. */
    deleteSheBeiBusinessId: '',
    deleteSheBeiName: '',
  });

  protected override onOpen() {
    this.navigation.setParams({ navigateCaoZuoPress: () => (this.state.shanChuFenLei = true) });
    void this.getSheBeiByClassiftId();
  }

  protected override notifyScreensBelow() {
    emit('refFenLeiGuanLi');
    emit('refSheBeiFenLeiShanChuFenLei');
  }

  getSheBeiByClassiftId(): Promise<void> {
    const classifyId = this.state.fenLeiData.businessId;
    return readList(this, this.state, categoryEndpoints.getDevicesByClassifyId, { classifyId }, result => {
      this.state.devices = parseDevices(result);
    });
  }

  /** What makes a name is the back end's to judge. */
  xiuGaiFenLei() {
    const { businessId } = this.state.fenLeiData;
    const name = this.state.xiuGaiSheBeiFenLei;
    return this.runWithOverlay(async () => {
      const answer = await this.changeOrShowRefusal(managementEndpoints.updateUserDeviceClassify, { businessId, name });
      if (!answer) return;
      this.state.fenLeiData = { ...this.state.fenLeiData, name };
      this.toast(answer.successMsg?.[0]);
    });
  }

  shanChuFenLei() {
    this.state.shanChuFenLei = false;
    const { businessId } = this.state.fenLeiData;
    return this.runWithOverlay(async () => {
      const answer = await this.changeOrShowRefusal(managementEndpoints.deleteUserDeviceClassify, { businessId });
      if (!answer) return;
      this.toast(answer.successMsg?.[0]);
      await this.closeAfter(1000);
    });
  }

  openDeleteDialog({ businessId, nickName }: DeviceRecord) {
    Object.assign(this.state, {
      deleteSheBeiBusinessId: businessId,
      deleteSheBeiName: nickName,
      shanChuSheBei: true,
    });
  }

  shanChuSheBei() {
    this.state.shanChuSheBei = false;
    const businessId = this.state.deleteSheBeiBusinessId;
    return this.runWithOverlay(async () => {
      const answer = await this.changeOrShowRefusal(deviceEndpoints.deleteUserDevice, { businessId });
      this.toast(answer?.successMsg?.[0]);
      // Also after a refusal: another phone may have been first.
      void this.getSheBeiByClassiftId();
    });
  }

  moveDevices() {
    const params: MoveDevicesParams = {
      fenLeiData: this.state.fenLeiData,
      onMoved: () => void this.getSheBeiByClassiftId(),
    };
    this.navigation.navigate('FenLeiGuanLiYiDongSheBeiScreen', params);
  }
}

/** One category: its name, the devices in it, and its end. */
import { categoryCalls, type UserDeviceClassify } from '../../../accounts/categories';
import { Screen, watched } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { deviceCalls } from '../../kit/binding/calls';
import { readList } from '../../kit/lists/readList';
import { type DeviceRecord, devicesOf } from '../../record';
import { calls } from '../calls';
import type { MoveDevicesParams } from '../sorting/MoveDevices';

interface Params {
  fenLeiData: UserDeviceClassify;
  /** The header's bin. */
  navigateCaoZuoPress: () => void;
}

export class EditCategory extends Screen<Params> {
  state = watched({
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

  protected override open() {
    this.place.setParams({ navigateCaoZuoPress: () => (this.state.shanChuFenLei = true) });
    void this.getSheBeiByClassiftId();
  }

  protected override tellBelow() {
    emit('refFenLeiGuanLi');
    emit('refSheBeiFenLeiShanChuFenLei');
  }

  getSheBeiByClassiftId(): Promise<void> {
    const classifyId = this.state.fenLeiData.businessId;
    return readList(this, this.state, categoryCalls.getDevicesByClassifyId, { classifyId }, result => {
      this.state.devices = devicesOf(result);
    });
  }

  /** What makes a name is the back end's to judge. */
  xiuGaiFenLei() {
    const { businessId } = this.state.fenLeiData;
    const name = this.state.xiuGaiSheBeiFenLei;
    return this.order(async () => {
      const answer = await this.callToChange(calls.updateUserDeviceClassify, { businessId, name });
      if (!answer) return;
      this.state.fenLeiData = { ...this.state.fenLeiData, name };
      this.toast(answer.successMsg?.[0]);
    });
  }

  shanChuFenLei() {
    this.state.shanChuFenLei = false;
    const { businessId } = this.state.fenLeiData;
    return this.order(async () => {
      const answer = await this.callToChange(calls.deleteUserDeviceClassify, { businessId });
      if (!answer) return;
      this.toast(answer.successMsg?.[0]);
      await this.closeIn(1000);
    });
  }

  askToDelete({ businessId, nickName }: DeviceRecord) {
    Object.assign(this.state, {
      deleteSheBeiBusinessId: businessId,
      deleteSheBeiName: nickName,
      shanChuSheBei: true,
    });
  }

  shanChuSheBei() {
    this.state.shanChuSheBei = false;
    const businessId = this.state.deleteSheBeiBusinessId;
    return this.order(async () => {
      const answer = await this.callToChange(deviceCalls.deleteUserDevice, { businessId });
      this.toast(answer?.successMsg?.[0]);
      // Also after a refusal: another phone may have been first.
      void this.getSheBeiByClassiftId();
    });
  }

  moveDevices() {
    const params: MoveDevicesParams = {
      fenLeiData: this.state.fenLeiData,
      moved: () => void this.getSheBeiByClassiftId(),
    };
    this.place.navigate('FenLeiGuanLiYiDongSheBeiScreen', params);
  }
}

/** The screen of one category. The user can rename or delete it, and add or delete devices. */
import { categoryEndpoints, type UserDeviceClassify } from '../../../accounts/categories';
import { Screen, observableState } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { deviceEndpoints } from '../../kit/binding/deviceRequests';
import { loadList } from '../../kit/lists/loadList';
import { type DeviceRecord, parseDevices } from '../../record';
import { managementEndpoints } from '../managementEndpoints';
import type { MoveDevicesParams } from '../sorting/MoveDevices';

interface Params {
  /** The category to edit. */
  fenLeiData: UserDeviceClassify;
}

export class EditCategory extends Screen<Params> {
  state = observableState({
    /** The category, with the name that the back end has. */
    fenLeiData: this.params.fenLeiData ?? { businessId: '', name: '' },
    /** The name in the input field. */
    xiuGaiSheBeiFenLei: this.params.fenLeiData?.name ?? '',
    /** `undefined` until the devices were loaded. */
    devices: undefined as DeviceRecord[] | undefined,
    hasLoadingFailed: false,
    /** Whether the dialog that confirms deleting the category is open. */
    shanChuFenLei: false,
    /** Whether the dialog that confirms deleting a device is open. */
    shanChuSheBei: false,
    /** The id of the device that the user is about to delete. */
    deleteSheBeiBusinessId: '',
    /** The name of the device that the user is about to delete. */
    deleteSheBeiName: '',
  });

  protected override onOpen() {
    this.setHeaderAction(() => (this.state.shanChuFenLei = true));
    void this.getSheBeiByClassiftId();
  }

  protected override notifyScreensBelow() {
    emit('refFenLeiGuanLi');
    emit('refSheBeiFenLeiShanChuFenLei');
  }

  /** Loads the devices of this category. */
  getSheBeiByClassiftId(): Promise<void> {
    const classifyId = this.state.fenLeiData.businessId;
    return loadList(this, this.state, categoryEndpoints.getDevicesByClassifyId, { classifyId }, result => {
      this.state.devices = parseDevices(result);
    });
  }

  /** Renames the category. The back end checks the name. */
  xiuGaiFenLei() {
    const { businessId } = this.state.fenLeiData;
    const name = this.state.xiuGaiSheBeiFenLei;
    return this.runWithOverlay(async () => {
      const answer = await this.requestOrShowError(managementEndpoints.updateUserDeviceClassify, { businessId, name });
      if (!answer) return;
      this.state.fenLeiData = { ...this.state.fenLeiData, name };
      this.toast(answer.successMsg?.[0]);
    });
  }

  /** Deletes the category, then closes the screen. */
  shanChuFenLei() {
    this.state.shanChuFenLei = false;
    const { businessId } = this.state.fenLeiData;
    return this.runWithOverlay(async () => {
      const answer = await this.requestOrShowError(managementEndpoints.deleteUserDeviceClassify, { businessId });
      if (!answer) return;
      this.toast(answer.successMsg?.[0]);
      await this.closeAfter(1000);
    });
  }

  openDeleteDeviceDialog({ businessId, nickName }: DeviceRecord) {
    Object.assign(this.state, {
      deleteSheBeiBusinessId: businessId,
      deleteSheBeiName: nickName,
      shanChuSheBei: true,
    });
  }

  /** Deletes the device from the account. */
  shanChuSheBei() {
    this.state.shanChuSheBei = false;
    const businessId = this.state.deleteSheBeiBusinessId;
    return this.runWithOverlay(async () => {
      const answer = await this.requestOrShowError(deviceEndpoints.deleteUserDevice, { businessId });
      this.toast(answer?.successMsg?.[0]);
      // Reload even after an error, because another phone may have deleted the device already.
      void this.getSheBeiByClassiftId();
    });
  }

  openMoveScreen() {
    const params: MoveDevicesParams = {
      fenLeiData: this.state.fenLeiData,
      onMoved: () => void this.getSheBeiByClassiftId(),
    };
    this.navigation.navigate('FenLeiGuanLiYiDongSheBeiScreen', params);
  }
}

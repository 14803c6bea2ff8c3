/** The list of accounts that a device is shared with. The owner can add and remove accounts. */
import { Screen, observableState } from '../../../navigation/Screen';
import { parseRecords, asText } from '../../../shell/backEnd/records';
import { emit } from '../../../shell/events';
import { deviceEndpoints } from '../../kit/binding/deviceRequests';
import { loadList } from '../../kit/lists/loadList';
import { managementEndpoints } from '../managementEndpoints';

/** An account that the device is shared with. */
export interface DeviceShareUser {
  businessId: string;
  /** The dial code, a hyphen, and the phone number or email address. */
  phone: string;
}

interface Params {
  /** The device's id. */
  businessId: string;
  nickName: string;
}

export class ShareList extends Screen<Params> {
  state = observableState({
    /** The recipients. `undefined` until they were loaded. */
    fenXiangRen: undefined as DeviceShareUser[] | undefined,
    hasLoadingFailed: false,
    /** The id of the recipient in the dialog that confirms the removal. */
    fenXiangRenBusinessId: '',
    /** The account of the recipient in the dialog that confirms the removal. */
    fenXiangRenPhone: '',
    /** Whether the dialog that confirms the removal of a recipient is open. */
    quXiaoFenXiangVisable: false,
  });

  protected override onOpen() {
    this.listen('getSheBeiFenXiangToRen', () => void this.getSheBeiFenXiangToRen());
    void this.getSheBeiFenXiangToRen();
  }

  protected override notifyScreensBelow() {
    emit('refSheBeiFenXiangToRen');
  }

  protected override onClose() {
    emit('refSheBeiZaiXian');
  }

  /** Loads the recipients. */
  getSheBeiFenXiangToRen(): Promise<void> {
    const { businessId } = this.params;
    // After the first recipient was added, show that the list is loading instead of "not shared".
    if (!this.state.fenXiangRen?.length) this.state.fenXiangRen = undefined;
    return loadList(this, this.state, deviceEndpoints.getDeviceShareUsers, { businessId }, result => {
      this.state.fenXiangRen = parseRecords<DeviceShareUser>(result, { businessId: asText, phone: asText });
    });
  }

  openRemoveShareDialog({ businessId, phone }: DeviceShareUser) {
    Object.assign(this.state, {
      fenXiangRenBusinessId: businessId,
      fenXiangRenPhone: phone,
      quXiaoFenXiangVisable: true,
    });
  }

  /** Stops sharing the device with this account. */
  quXiaoFenXiang(userBusinessId: string) {
    this.state.quXiaoFenXiangVisable = false;
    const values = { businessId: this.params.businessId, userBusinessId };
    return this.runWithOverlay(async () => {
      const answer = await this.requestOrShowError(managementEndpoints.deleteDeviceShare, values);
      this.toast(answer?.successMsg?.[0]);
      // Reload even after an error, because another phone may have removed the share already.
      void this.getSheBeiFenXiangToRen();
    });
  }

  openAddScreen() {
    const { businessId, nickName } = this.params;
    this.navigation.navigate('TianJiaZhangHaoScreen', { nickName, sheBeiBusinessId: businessId });
  }
}

/** The accounts that a device is shared with, for its owner to look after. */
import { Screen, observableState } from '../../../navigation/Screen';
import { parseRecords, asText } from '../../../shell/backEnd/records';
import { emit } from '../../../shell/events';
import { deviceEndpoints } from '../../kit/binding/deviceCalls';
import { readList } from '../../kit/lists/readList';
import { managementEndpoints } from '../calls';

/** An account that has the device too. */
export interface DeviceShareUser {
  businessId: string;
  /** Dial code, hyphen, number or address. */
  phone: string;
}

interface Params {
  /** The device's. */
  businessId: string;
  nickName: string;
}

export class ShareList extends Screen<Params> {
  state = observableState({
    /** Missing until the back end has answered for the first time. */
    fenXiangRen: undefined as DeviceShareUser[] | undefined,
    isLost: false,
    /** Whose share is to be taken back, once that is confirmed. */
    fenXiangRenBusinessId: '',
    fenXiangRenPhone: '',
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

  getSheBeiFenXiangToRen(): Promise<void> {
    const { businessId } = this.params;
    // It is asked for again once somebody has been added.
    if (!this.state.fenXiangRen?.length) this.state.fenXiangRen = undefined;
    return readList(this, this.state, deviceEndpoints.getDeviceShareUsers, { businessId }, result => {
      this.state.fenXiangRen = parseRecords<DeviceShareUser>(result, { businessId: asText, phone: asText });
    });
  }

  openRemoveDialog({ businessId, phone }: DeviceShareUser) {
    Object.assign(this.state, {
      fenXiangRenBusinessId: businessId,
      fenXiangRenPhone: phone,
      quXiaoFenXiangVisable: true,
    });
  }

  quXiaoFenXiang(userBusinessId: string) {
    this.state.quXiaoFenXiangVisable = false;
    const values = { businessId: this.params.businessId, userBusinessId };
    return this.runWithOverlay(async () => {
      const answer = await this.changeOrShowRefusal(managementEndpoints.deleteDeviceShare, values);
      this.toast(answer?.successMsg?.[0]);
      // Also after a refusal: another phone may have been first.
      void this.getSheBeiFenXiangToRen();
    });
  }

  add() {
    const { businessId, nickName } = this.params;
    this.navigation.navigate('TianJiaZhangHaoScreen', { nickName, sheBeiBusinessId: businessId });
  }
}

/** The accounts that a device is shared with, for its owner to look after. */
import { Screen, watched } from '../../../navigation/Screen';
import { recordsOf, text } from '../../../shell/backEnd/records';
import { emit } from '../../../shell/events';
import { deviceCalls } from '../../kit/binding/calls';
import { readList } from '../../kit/lists/readList';
import { calls } from '../calls';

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
  state = watched({
    /** Missing until the back end has answered for the first time. */
    fenXiangRen: undefined as DeviceShareUser[] | undefined,
    isLost: false,
    /** Whose share is to be taken back, once that is confirmed. */
    fenXiangRenBusinessId: '',
    fenXiangRenPhone: '',
    quXiaoFenXiangVisable: false,
  });

  protected override open() {
    this.listen('getSheBeiFenXiangToRen', () => void this.getSheBeiFenXiangToRen());
    void this.getSheBeiFenXiangToRen();
  }

  protected override tellBelow() {
    emit('refSheBeiFenXiangToRen');
  }

  protected override close() {
    emit('refSheBeiZaiXian');
  }

  getSheBeiFenXiangToRen(): Promise<void> {
    const { businessId } = this.params;
    // It is asked for again once somebody has been added.
    if (!this.state.fenXiangRen?.length) this.state.fenXiangRen = undefined;
    return readList(this, this.state, deviceCalls.getDeviceShareUsers, { businessId }, result => {
      this.state.fenXiangRen = recordsOf<DeviceShareUser>(result, { businessId: text, phone: text });
    });
  }

  askToRemove({ businessId, phone }: DeviceShareUser) {
    Object.assign(this.state, {
      fenXiangRenBusinessId: businessId,
      fenXiangRenPhone: phone,
      quXiaoFenXiangVisable: true,
    });
  }

  quXiaoFenXiang(userBusinessId: string) {
    this.state.quXiaoFenXiangVisable = false;
    const values = { businessId: this.params.businessId, userBusinessId };
    return this.order(async () => {
      const answer = await this.callToChange(calls.deleteDeviceShare, values);
      this.toast(answer?.successMsg?.[0]);
      // Also after a refusal: another phone may have been first.
      void this.getSheBeiFenXiangToRen();
    });
  }

  add() {
    const { businessId, nickName } = this.params;
    this.place.navigate('TianJiaZhangHaoScreen', { nickName, sheBeiBusinessId: businessId });
  }
}

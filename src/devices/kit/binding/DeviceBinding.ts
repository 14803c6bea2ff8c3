/** The device as this account has it: its name, with whom it is shared, and how it is taken off the account. */
import { type Screen, watched } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import type { Endpoint } from '../../../shell/backEnd/rest';
import type { DeviceRecord } from '../../record';

export const deviceCalls = {
  getDeviceShareUsers: {
    path: '/api/userDevice/getDeviceShareUsers',
    params: ['businessId'],
    signInAgain: 'never',
  },
  updateUserDeviceName: {
    path: '/api/userDevice/updateUserDeviceName',
    params: ['businessId', 'nickName'],
    signInAgain: 'never',
  },
  deleteUserDevice: { path: '/api/userDevice/deleteUserDevice', params: ['businessId'] },
} satisfies Record<string, Endpoint>;

const lengthOf = (result: unknown): number => (Array.isArray(result) ? result.length : 0);

export class DeviceBinding {
  readonly state;

  constructor(
    private readonly screen: Screen,
    private readonly device: Pick<DeviceRecord, 'businessId' | 'nickName' | 'share'>,
    /** `code` as in `Endpoint`; `renamed` hears a name that the back end has taken. */
    private readonly renaming: { code?: string; renamed?: (nickName: string) => void } = {},
    /** With a code, a count of the shares that gets no answer raises an alert. */
    private readonly counting: { code?: string } = {},
  ) {
    this.state = watched({
      nickName: device.nickName,
      /** What is typed in the rename dialog. */
      updateNickName: device.nickName,
      isShowUpdateName: false,
      shanChuSheBeiTiShiVisible: false,
      /** Accounts that the device is shared with. */
      fenXiangRenShu: 0,
    });
  }

  /** Another account shares the device with this one, which then has no say over further shares. */
  get isShare(): boolean {
    return this.device.share === true;
  }

  open(): void {
    if (this.isShare) return;
    void this.getSheBeiFenXiangToRen();
    this.screen.listen('refSheBeiFenXiangToRen', () => void this.getSheBeiFenXiangToRen());
  }

  /** The header's button asks whether the device shall go. */
  offerRemoval(): void {
    this.screen.place.setParams({ navigateCaoZuoPress: () => (this.state.shanChuSheBeiTiShiVisible = true) });
  }

  async getSheBeiFenXiangToRen(): Promise<void> {
    const { businessId } = this.device;
    const answer = await this.screen.call({ ...deviceCalls.getDeviceShareUsers, ...this.counting }, { businessId });
    if (answer) this.state.fenXiangRenShu = lengthOf(answer.result);
  }

  openShares(): void {
    const { businessId } = this.device;
    this.screen.place.navigate('SheBeiFenXiangScreen', { businessId, nickName: this.state.nickName });
  }

  /** Any answer closes the dialog; what was typed and refused stays in it for the next time. */
  async xiuGaiNickName(): Promise<void> {
    const nickName = this.state.updateNickName;
    const values = { businessId: this.device.businessId, nickName };
    const answer = await this.screen.ask({ ...deviceCalls.updateUserDeviceName, code: this.renaming.code }, values);
    this.state.isShowUpdateName = false;
    if (!answer) return;
    emit('refSheBeiFenLei');
    if (answer.success) {
      this.state.nickName = nickName;
      this.renaming.renamed?.(nickName);
    }
    this.screen.toast((answer.success ? answer.successMsg : answer.errorMsg)?.[0]);
  }

  async shanChuSheBei(): Promise<void> {
    const { businessId } = this.device;
    const answer = await this.screen.call(deviceCalls.deleteUserDevice, { businessId });
    if (!answer) return;
    this.screen.toast(answer.successMsg?.[0]);
    this.screen.end();
    this.screen.place.popToTop();
  }
}

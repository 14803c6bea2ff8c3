/** The device as this account has it: its name, with whom it is shared, and how it is taken off the account. */
import { type Screen, watched } from '../../../navigation/Screen';
import { recordsOf } from '../../../shell/backEnd/records';
import type { DeviceRecord } from '../../record';
import { deviceCalls, removeDevice, renameDevice } from './calls';

export class DeviceBinding {
  readonly state = watched({
    /** What was typed in the rename dialog. It stays, also refused or never confirmed, until the device gets a new name. */
    updateNickName: undefined as string | undefined,
    /** The last name that the back end did not take. */
    refusedName: undefined as string | undefined,
    isShowUpdateName: false,
    shanChuSheBeiTiShiVisible: false,
    /** Accounts that the device is shared with. */
    fenXiangRenShu: 0,
  });

  constructor(
    private readonly screen: Screen,
    /** Of `deviceOf` or `followed`, so that its name is always the newest. */
    private readonly device: Pick<DeviceRecord, 'businessId' | 'nickName' | 'share'>,
    private readonly plan: {
      /** As in `Endpoint`: a new name, or a count of the shares, that gets no answer raises an alert. */
      alerts?: { rename?: boolean; shares?: boolean };
      /** The device is deleted, and the way back to the list has begun. */
      removed?: () => void;
    } = {},
  ) {
    screen.whenShown(() =>
      screen.listen('renamed', ({ businessId }) => {
        // Nothing is taken away from somebody who types.
        if (businessId === device.businessId && !this.state.isShowUpdateName) this.state.updateNickName = undefined;
      }),
    );
  }

  get nickName(): string {
    return this.device.nickName;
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
    const endpoint = { ...deviceCalls.getDeviceShareUsers, alerts: this.plan.alerts?.shares };
    const answer = await this.screen.callToRead(endpoint, { businessId });
    if (answer) this.state.fenXiangRenShu = recordsOf(answer.result, {}).length;
  }

  openShares(nickName = this.nickName): void {
    this.screen.place.navigate('SheBeiFenXiangScreen', { businessId: this.device.businessId, nickName });
  }

  /** What stands in the rename dialog. */
  get offeredName(): string {
    return this.state.updateNickName ?? this.nickName;
  }

  async xiuGaiNickName(): Promise<void> {
    const { offeredName: nickName, state } = this;
    state.isShowUpdateName = false;
    const taken = await renameDevice(this.screen, this.device.businessId, nickName, this.plan.alerts?.rename);
    state.refusedName = taken ? undefined : nickName;
  }

  shanChuSheBei(): Promise<void> {
    return removeDevice(this.screen, this.device.businessId, this.plan.removed);
  }
}

/** The device as this account has it: its name, with whom it is shared, and how it is taken off the account. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { parseRecords } from '../../../shell/backEnd/records';
import type { DeviceRecord } from '../../record';
import { deviceEndpoints, removeDevice, renameDevice } from './deviceCalls';

export class DeviceBinding {
  readonly state = observableState({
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
    private readonly options: {
      /** As in `Endpoint`: a new name, or a count of the shares, that gets no answer raises an alert. */
      alertsOnFailure?: { rename?: boolean; shares?: boolean };
      /** The device is deleted, and the way back to the list has begun. */
      onRemoved?: () => void;
    } = {},
  ) {
    screen.onFirstShown(() =>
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
  enableDeleteButton(): void {
    this.screen.navigation.setParams({ navigateCaoZuoPress: () => (this.state.shanChuSheBeiTiShiVisible = true) });
  }

  async getSheBeiFenXiangToRen(): Promise<void> {
    const { businessId } = this.device;
    const endpoint = { ...deviceEndpoints.getDeviceShareUsers, alertOnFailure: this.options.alertsOnFailure?.shares };
    const answer = await this.screen.loadOrShowRefusal(endpoint, { businessId });
    if (answer) this.state.fenXiangRenShu = parseRecords(answer.result, {}).length;
  }

  openShares(nickName = this.nickName): void {
    this.screen.navigation.navigate('SheBeiFenXiangScreen', { businessId: this.device.businessId, nickName });
  }

  /** What stands in the rename dialog. */
  get editedName(): string {
    return this.state.updateNickName ?? this.nickName;
  }

  async xiuGaiNickName(): Promise<void> {
    const { editedName: nickName, state } = this;
    state.isShowUpdateName = false;
    const isAccepted = await renameDevice(
      this.screen,
      this.device.businessId,
      nickName,
      this.options.alertsOnFailure?.rename,
    );
    state.refusedName = isAccepted ? undefined : nickName;
  }

  shanChuSheBei(): Promise<void> {
    return removeDevice(this.screen, this.device.businessId, this.options.onRemoved);
  }
}

/** A device in the user's account: renames it, counts its shares and deletes it. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { parseRecords } from '../../../shell/backEnd/records';
import type { DeviceRecord } from '../../record';
import { deviceEndpoints, removeDevice, renameDevice } from './deviceRequests';

export class DeviceBinding {
  readonly state = observableState({
    /**
     * The text that the user has typed in the rename dialog. `undefined` if the dialog shows the device's name. The
     * text stays after the dialog closes, even if the back end rejects it, until the device has a new name.
     */
    updateNickName: undefined as string | undefined,
    /** The last name that couldn't be saved. `undefined` if the last rename was successful. */
    rejectedName: undefined as string | undefined,
    /** Whether the rename dialog is open. */
    isShowUpdateName: false,
    /** Whether the dialog that confirms the deletion is open. */
    shanChuSheBeiTiShiVisible: false,
    /** The number of accounts that the device is shared with. */
    fenXiangRenShu: 0,
  });

  constructor(
    private readonly screen: Screen,
    /** Pass the result of `deviceFromParams` or `followDeviceRenames`, whose name stays up to date. */
    private readonly device: Pick<DeviceRecord, 'businessId' | 'nickName' | 'share'>,
    private readonly options: {
      /** Whether to show an alert if the back end doesn't respond to a rename, or to the request for the shares. */
      networkErrorAlerts?: { rename?: boolean; shares?: boolean };
      /** Runs after the device was deleted and its screen has closed. */
      onRemoved?: () => void;
    } = {},
  ) {
    screen.onFirstShown(() =>
      screen.listen('renamed', ({ businessId }) => {
        // Keep the text while the user is typing.
        if (businessId === device.businessId && !this.state.isShowUpdateName) this.state.updateNickName = undefined;
      }),
    );
  }

  get nickName(): string {
    return this.device.nickName;
  }

  /** Whether another account owns the device, and shares it with the user. The user then can't share it with others. */
  get isShare(): boolean {
    return this.device.share === true;
  }

  /** Call this when the screen opens. Loads the number of shares, now and whenever the user has changed them. */
  loadShareCount(): void {
    if (this.isShare) return;
    void this.getSheBeiFenXiangToRen();
    this.screen.listen('refSheBeiFenXiangToRen', () => void this.getSheBeiFenXiangToRen());
  }

  /** Makes the button in the screen's header open the dialog that confirms the deletion. */
  enableDeleteButton(): void {
    this.screen.setHeaderAction(() => (this.state.shanChuSheBeiTiShiVisible = true));
  }

  /** Loads the number of accounts that the device is shared with. */
  async getSheBeiFenXiangToRen(): Promise<void> {
    const { businessId } = this.device;
    const endpoint = {
      ...deviceEndpoints.getDeviceShareUsers,
      networkErrorAlert: this.options.networkErrorAlerts?.shares,
    };
    const answer = await this.screen.loadOrShowError(endpoint, { businessId });
    if (answer) this.state.fenXiangRenShu = parseRecords(answer.result, {}).length;
  }

  openShareList(nickName = this.nickName): void {
    this.screen.navigation.navigate('SheBeiFenXiangScreen', { businessId: this.device.businessId, nickName });
  }

  /** The text in the rename dialog: what the user has typed, or else the current name. */
  get editedName(): string {
    return this.state.updateNickName ?? this.nickName;
  }

  /** Closes the rename dialog and saves its text as the new name. */
  async xiuGaiNickName(): Promise<void> {
    const { editedName: nickName, state } = this;
    state.isShowUpdateName = false;
    const isAccepted = await renameDevice(this.screen, this.device.businessId, nickName, {
      networkErrorAlert: this.options.networkErrorAlerts?.rename,
    });
    state.rejectedName = isAccepted ? undefined : nickName;
  }

  /** Deletes the device from the account. */
  shanChuSheBei(): Promise<void> {
    return removeDevice(this.screen, this.device.businessId, this.options.onRemoved);
  }
}

/** The devices of all categories, to be ticked one by one and then handled in one go. */
import { parseCategories, categoryEndpoints, type UserDeviceClassify } from '../../../accounts/categories';
import { type Screen, observableState } from '../../../navigation/Screen';
import type { Endpoint } from '../../../shell/backEnd/rest';
import { readList } from '../../kit/lists/readList';
import { type DeviceRecord, parseDevices } from '../../record';
import { managementEndpoints } from '../calls';

export interface DeviceGroup extends UserDeviceClassify {
  /** Open or closed; missing until its devices have been asked for. */
  zhanKai?: boolean;
  devices?: DeviceRecord[];
}

/** Names of devices by `businessId`, in the order of ticking. */
export type SelectedDevices = ReadonlyMap<string, string>;

export class DeviceGroups {
  readonly state = observableState({
    sheBeiFenLeiData: [] as DeviceGroup[],
    /** The back end has told them: an account may have none. */
    isLoaded: false,
    isLost: false,
    xuanZhongDeviceList: new Map() as SelectedDevices,
  });

  private reloadCount = 0;

  constructor(
    private readonly screen: Screen,
    /** Devices have moved or gone, but the page had been left before the answer. */
    private readonly onLateAnswer: () => void,
  ) {}

  getSheBeiFenLei(clearsSelection = true): Promise<void> {
    this.reloadCount++;
    if (clearsSelection) this.state.xuanZhongDeviceList = new Map();
    return readList(this.screen, this.state, categoryEndpoints.getAllUserDeviceClassify, {}, result =>
      Object.assign(this.state, { sheBeiFenLeiData: parseCategories(result), isLoaded: true }),
    );
  }

  /** Opens or closes a group. Its devices are asked for once. */
  async getSheBeiByClassiftId(classifyId: string): Promise<void> {
    const wasOpen = this.state.sheBeiFenLeiData.find(({ businessId }) => businessId === classifyId)?.zhanKai;
    this.updateGroup(classifyId, { zhanKai: !wasOpen });
    if (wasOpen !== undefined) return;
    const { reloadCount } = this;
    const answer = await this.screen.loadOrShowRefusal(categoryEndpoints.getDevicesByClassifyId, { classifyId });
    // Devices may have moved or gone since the question went out.
    if (reloadCount !== this.reloadCount) return;
    this.updateGroup(classifyId, answer ? { devices: parseDevices(answer.result) } : { zhanKai: undefined });
  }

  private updateGroup(classifyId: string, changes: Partial<DeviceGroup>) {
    this.state.sheBeiFenLeiData = this.state.sheBeiFenLeiData.map(group =>
      group.businessId === classifyId ? { ...group, ...changes } : group,
    );
  }

  xuanZhongDevice(businessId: string, nickName: string) {
    const selected = new Map(this.state.xuanZhongDeviceList);
    if (!selected.delete(businessId)) selected.set(businessId, nickName);
    this.state.xuanZhongDeviceList = selected;
  }

  yiDongSheBei(devices: SelectedDevices, { businessId }: UserDeviceClassify, onMoved?: () => void): Promise<void> {
    return this.sendBatch(managementEndpoints.updateUserDeviceClassifyIdBatch, devices, businessId, onMoved);
  }

  shanChuSheBei(devices: SelectedDevices): Promise<void> {
    return this.sendBatch(managementEndpoints.deleteUserDeviceBatch, devices);
  }

  /** After a refusal the ticks stay, for another try. */
  private sendBatch(
    endpoint: Endpoint,
    devices: SelectedDevices,
    userClassifyBusinessId?: string,
    onDone?: () => void,
  ) {
    const values = { deviceBusinessIds: [...devices.keys()], userClassifyBusinessId };
    return this.screen.runWithOverlay(async () => {
      const answer = await this.screen.requestOrShowRefusal(endpoint, values, this.onLateAnswer);
      if (!answer) return;
      this.screen.toast(answer.successMsg?.[0]);
      onDone?.();
      // Until then nobody opens a group that closes again.
      await this.getSheBeiFenLei();
    });
  }
}

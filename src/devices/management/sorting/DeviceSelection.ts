/** Lets the user select devices from all categories, and moves or deletes all selected devices together. */
import { parseCategories, categoryEndpoints, type UserDeviceClassify } from '../../../accounts/categories';
import { type Screen, observableState } from '../../../navigation/Screen';
import type { Endpoint } from '../../../shell/backEnd/rest';
import { loadList } from '../../kit/lists/loadList';
import { type DeviceRecord, parseDevices } from '../../record';
import { managementEndpoints } from '../managementEndpoints';

export interface CategoryWithDevices extends UserDeviceClassify {
  /** Whether its devices are displayed. `undefined` until they were requested. */
  zhanKai?: boolean;
  devices?: DeviceRecord[];
}

/** Names of devices by `businessId`, in the order in which the user selected them. */
export type SelectedDevices = ReadonlyMap<string, string>;

export class DeviceSelection {
  readonly state = observableState({
    /** The categories. */
    sheBeiFenLeiData: [] as CategoryWithDevices[],
    /** Whether the categories were loaded. An account may have none. */
    isLoaded: false,
    hasLoadingFailed: false,
    /** The selected devices. */
    xuanZhongDeviceList: new Map() as SelectedDevices,
  });

  private reloadCount = 0;

  constructor(
    private readonly screen: Screen,
    /** Runs if devices were moved or deleted, but the screen had closed before the response arrived. */
    private readonly onSuccessAfterClose: () => void,
  ) {}

  /** Loads the categories. All of them are collapsed again. */
  getSheBeiFenLei(clearsSelection = true): Promise<void> {
    this.reloadCount++;
    if (clearsSelection) this.state.xuanZhongDeviceList = new Map();
    return loadList(this.screen, this.state, categoryEndpoints.getAllUserDeviceClassify, {}, result =>
      Object.assign(this.state, { sheBeiFenLeiData: parseCategories(result), isLoaded: true }),
    );
  }

  /** Expands or collapses a category. Loads its devices when it is first expanded. */
  async getSheBeiByClassiftId(classifyId: string): Promise<void> {
    const wasOpen = this.state.sheBeiFenLeiData.find(({ businessId }) => businessId === classifyId)?.zhanKai;
    this.updateCategory(classifyId, { zhanKai: !wasOpen });
    if (wasOpen !== undefined) return;
    const { reloadCount } = this;
    const answer = await this.screen.loadOrShowError(categoryEndpoints.getDevicesByClassifyId, { classifyId });
    // The categories were reloaded meanwhile, and the devices in this response may have been moved or deleted.
    if (reloadCount !== this.reloadCount) return;
    this.updateCategory(classifyId, answer ? { devices: parseDevices(answer.result) } : { zhanKai: undefined });
  }

  private updateCategory(classifyId: string, changes: Partial<CategoryWithDevices>) {
    this.state.sheBeiFenLeiData = this.state.sheBeiFenLeiData.map(category =>
      category.businessId === classifyId ? { ...category, ...changes } : category,
    );
  }

  /** Selects a device, or removes it from the selection. */
  xuanZhongDevice(businessId: string, nickName: string) {
    const selected = new Map(this.state.xuanZhongDeviceList);
    if (!selected.delete(businessId)) selected.set(businessId, nickName);
    this.state.xuanZhongDeviceList = selected;
  }

  /** Moves devices to a category. */
  yiDongSheBei(devices: SelectedDevices, { businessId }: UserDeviceClassify, onMoved?: () => void): Promise<void> {
    return this.sendBatchRequest(managementEndpoints.updateUserDeviceClassifyIdBatch, devices, businessId, onMoved);
  }

  /** Deletes devices from the account. */
  shanChuSheBei(devices: SelectedDevices): Promise<void> {
    return this.sendBatchRequest(managementEndpoints.deleteUserDeviceBatch, devices);
  }

  /** Changes all devices with one request. After an error, they stay selected, so that the user can try again. */
  private sendBatchRequest(
    endpoint: Endpoint,
    devices: SelectedDevices,
    userClassifyBusinessId?: string,
    onDone?: () => void,
  ) {
    const values = { deviceBusinessIds: [...devices.keys()], userClassifyBusinessId };
    return this.screen.runWithOverlay(async () => {
      const { onSuccessAfterClose } = this;
      const answer = await this.screen.requestOrShowError(endpoint, values, { onSuccessAfterClose });
      if (!answer) return;
      this.screen.toast(answer.successMsg?.[0]);
      onDone?.();
      // Keep the overlay until the reload is finished, because it collapses all categories.
      await this.getSheBeiFenLei();
    });
  }
}

/** The devices of all categories, to be ticked one by one and then handled in one go. */
import { categoriesOf, categoryCalls, type UserDeviceClassify } from '../../../accounts/categories';
import { type Screen, watched } from '../../../navigation/Screen';
import type { Endpoint } from '../../../shell/backEnd/rest';
import { readList } from '../../kit/lists/readList';
import { type DeviceRecord, devicesOf } from '../../record';
import { calls } from '../calls';

export interface DeviceGroup extends UserDeviceClassify {
  /** Open or closed; missing until its devices have been asked for. */
  zhanKai?: boolean;
  devices?: DeviceRecord[];
}

/** Names of devices by `businessId`, in the order of ticking. */
export type Ticked = ReadonlyMap<string, string>;

export class DeviceGroups {
  readonly state = watched({
    sheBeiFenLeiData: [] as DeviceGroup[],
    /** The back end has told them: an account may have none. */
    isTold: false,
    isLost: false,
    xuanZhongDeviceList: new Map() as Ticked,
  });

  private reloads = 0;

  constructor(
    private readonly screen: Screen,
    /** Devices have moved or gone, but the page had been left before the answer. */
    private readonly changedLate: () => void,
  ) {}

  getSheBeiFenLei(clearsTicks = true): Promise<void> {
    this.reloads++;
    if (clearsTicks) this.state.xuanZhongDeviceList = new Map();
    return readList(this.screen, this.state, categoryCalls.getAllUserDeviceClassify, {}, result =>
      Object.assign(this.state, { sheBeiFenLeiData: categoriesOf(result), isTold: true }),
    );
  }

  /** Opens or closes a group. Its devices are asked for once. */
  async getSheBeiByClassiftId(classifyId: string): Promise<void> {
    const open = this.state.sheBeiFenLeiData.find(({ businessId }) => businessId === classifyId)?.zhanKai;
    this.change(classifyId, { zhanKai: !open });
    if (open !== undefined) return;
    const { reloads } = this;
    const answer = await this.screen.callToRead(categoryCalls.getDevicesByClassifyId, { classifyId });
    // Devices may have moved or gone since the question went out.
    if (reloads !== this.reloads) return;
    this.change(classifyId, answer ? { devices: devicesOf(answer.result) } : { zhanKai: undefined });
  }

  private change(classifyId: string, change: Partial<DeviceGroup>) {
    this.state.sheBeiFenLeiData = this.state.sheBeiFenLeiData.map(group =>
      group.businessId === classifyId ? { ...group, ...change } : group,
    );
  }

  xuanZhongDevice(businessId: string, nickName: string) {
    const ticked = new Map(this.state.xuanZhongDeviceList);
    if (!ticked.delete(businessId)) ticked.set(businessId, nickName);
    this.state.xuanZhongDeviceList = ticked;
  }

  yiDongSheBei(devices: Ticked, { businessId }: UserDeviceClassify, moved?: () => void): Promise<void> {
    return this.batch(calls.updateUserDeviceClassifyIdBatch, devices, businessId, moved);
  }

  shanChuSheBei(devices: Ticked): Promise<void> {
    return this.batch(calls.deleteUserDeviceBatch, devices);
  }

  /** After a refusal the ticks stay, for another try. */
  private batch(endpoint: Endpoint, devices: Ticked, userClassifyBusinessId?: string, done?: () => void) {
    const values = { deviceBusinessIds: [...devices.keys()], userClassifyBusinessId };
    return this.screen.order(async () => {
      const answer = await this.screen.call(endpoint, values, this.changedLate);
      if (!answer) return;
      this.screen.toast(answer.successMsg?.[0]);
      done?.();
      // Until then nobody opens a group that closes again.
      await this.getSheBeiFenLei();
    });
  }
}

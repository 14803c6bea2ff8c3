/** What the back end keeps of a device: its name, with whom it is shared, its timers, delays and loop. */
import { type Screen, watched } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import type { Endpoint, Value } from '../../../shell/backEnd/rest';
import type { DeviceRecord } from '../../record';
import { numberOf } from '../line/wire';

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

/** One timer, delay or loop. Whoever edits them knows the other fields. */
export interface DingShiRecord {
  businessId: string;
  /** 0, also as a text: it is switched on. */
  state: number | string;
  [field: string]: unknown;
}

const lengthOf = (result: unknown): number => (Array.isArray(result) ? result.length : 0);

/** The device as this account has it. */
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

/** By device, the save of a loop that has no answer yet. Its screen may be left and opened again meanwhile. */
const loopSaves = new Map<string, Promise<void>>();
/** A call has no time-out, and one that hangs must not lock the loop's tile for good. */
const saveIsLostAfter = 60_000;

/** No screen reads this device's loop before the save has ended: the loop might not be there yet. */
export function holdLoopReads(businessId: string, saving: Promise<unknown>): void {
  const ended = new Promise<void>(resolve => {
    const timer = setTimeout(end, saveIsLostAfter);
    function end() {
      clearTimeout(timer);
      if (loopSaves.get(businessId) === ended) loopSaves.delete(businessId);
      resolve();
    }
    saving.then(end, end);
  });
  loopSaves.set(businessId, ended);
}

/** Timers, delays and the loop of a device, or of one channel of it. */
export class Schedules {
  readonly state = watched({
    dingShiQiGeShu: 0,
    yanShiGeShu: 0,
    /** Empty while the loop is switched off. */
    xunHuanGeShu: 0 as number | '',
    /** Empty until the back end has answered; "0" when there is no loop. */
    xunHuanBusinessId: '',
    xunHuanInfo: undefined as DingShiRecord | undefined,
  });
  /** The latest read of the loop, while it is under way. Earlier ones no longer count. */
  private loopRead?: Promise<DingShiRecord[] | undefined>;
  /** The latest read failed: a loop may have been made since the one before. */
  private loopInDoubt = false;

  constructor(
    private readonly screen: Screen,
    private readonly device: Pick<DeviceRecord, 'businessId' | 'macAddress'> & { productClassifyBusinessId?: string },
    /** Sent as it stands: some families write the channel as a number, others as a text. */
    private readonly channel: { fenLu?: number | string } = {},
    /** Some families hand the channel to the timer and delay lists as it stands. */
    private readonly doors: { listsGetNumber?: boolean } = {},
  ) {}

  open(): void {
    void this.getAllDingShi();
    void this.getAllYanShi();
    void this.getAllXunHuan();
    this.follow();
  }

  /** Asks again whenever one of the lists has changed. */
  follow(): void {
    this.screen.listen('refDingShiGeShuList', () => void this.getAllDingShi());
    this.screen.listen('refYanShiGeShuList', () => void this.getAllYanShi());
    this.screen.listen('refSheBeiXunHuan', () => void this.getAllXunHuan());
  }

  private async records(kind: { type?: '2' | '3' }): Promise<DingShiRecord[] | undefined> {
    const values: Record<string, Value> = { userDeviceBusinessId: this.device.businessId, ...kind, ...this.channel };
    const answer = await this.screen.call<DingShiRecord[]>(
      { path: '/api/device/getAllDingShi', params: Object.keys(values), signInAgain: 'never' },
      values,
    );
    return answer && (Array.isArray(answer.result) ? answer.result : []);
  }

  async getAllDingShi(): Promise<void> {
    const all = await this.records({});
    if (all) this.state.dingShiQiGeShu = all.length;
  }

  async getAllYanShi(): Promise<void> {
    const all = await this.records({ type: '2' });
    if (all) this.state.yanShiGeShu = all.length;
  }

  async getAllXunHuan(): Promise<void> {
    const saving = loopSaves.get(this.device.businessId);
    const ask = () => this.records({ type: '3' });
    const read = (this.loopRead = saving ? saving.then(() => (this.screen.isOpen ? ask() : undefined)) : ask());
    const all = await read;
    if (read !== this.loopRead) return;
    this.loopRead = undefined;
    this.loopInDoubt = !all;
    if (!all) return;
    const [first] = all;
    this.state.xunHuanGeShu = numberOf(first?.state) === 0 ? all.length : '';
    this.state.xunHuanBusinessId = first?.businessId ?? '0';
    this.state.xunHuanInfo = first;
  }

  /** The screens above know a channel by its text, and by the device's class what it can be told to do. */
  private get channelParams() {
    const { fenLu } = this.channel;
    const { productClassifyBusinessId } = this.device;
    return fenLu === undefined ? {} : { fenLu: String(fenLu), productClassifyBusinessId };
  }

  private get listParams() {
    const { businessId, macAddress } = this.device;
    return { businessId, macAddress, ...(this.doors.listsGetNumber ? this.channel : this.channelParams) };
  }

  openTimers(): void {
    this.screen.place.navigate('JiDianQiDingShiScreen', this.listParams);
  }

  openDelays(): void {
    this.screen.place.navigate('JiDianQiYanShiScreen', this.listParams);
  }

  /** Waits for a read that is under way: a loop that was just made must not be offered as a new one. */
  openLoop(): void {
    if (this.noLoopInDoubt && !this.loopRead) void this.getAllXunHuan();
    this.openLoopOnceRead();
  }

  private get noLoopInDoubt(): boolean {
    return this.loopInDoubt && this.state.xunHuanBusinessId === '0';
  }

  private openLoopOnceRead(): void {
    if (this.loopRead) return void this.loopRead.then(() => this.screen.place.isInFront() && this.openLoopOnceRead());
    const { xunHuanBusinessId, xunHuanInfo } = this.state;
    if (!xunHuanBusinessId || this.noLoopInDoubt) return this.screen.toast(t('SC100087'));
    const deviceBusinessId = this.device.businessId;
    this.screen.place.navigate('XiuGaiJiDianQiXunHuanScreen', { deviceBusinessId, xunHuanInfo, ...this.channelParams });
  }
}

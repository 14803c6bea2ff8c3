/** How many timers, delays and loops the back end keeps for a device, and the doors to them. */
import { type Screen, watched } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import type { Value } from '../../../shell/backEnd/rest';
import type { DeviceRecord } from '../../record';
import { numberOf } from '../readings/numberOf';

/** One timer, delay or loop. Whoever edits them knows the other fields. */
export interface DingShiRecord {
  businessId: string;
  /** 0, also as a text: it is switched on. */
  state: number | string;
  [field: string]: unknown;
}

/** By device, the last save of a loop. Its screen may be left and opened again before the answer. */
const loopSaves = new Map<string, Promise<unknown>>();

/** No screen reads this device's loop before the save has ended: the loop might not be there yet. */
export function holdLoopReads(businessId: string, saving: Promise<unknown>): void {
  const ended = saving.finally(() => loopSaves.get(businessId) === ended && loopSaves.delete(businessId));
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
  /** The latest read of the loop, while it is under way. */
  private loopRead?: object;
  /** The loop's tile was tapped meanwhile. */
  private opensLoop = false;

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

  private async records(kind: { type?: '2' | '3' }, lost?: () => void): Promise<DingShiRecord[] | undefined> {
    const values: Record<string, Value> = { userDeviceBusinessId: this.device.businessId, ...kind, ...this.channel };
    const endpoint = { path: '/api/device/getAllDingShi', params: Object.keys(values), signInAgain: 'never' } as const;
    const answer = await this.screen.callToRead<DingShiRecord[]>(endpoint, values, lost);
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
    const read = (this.loopRead = {});
    const saving = loopSaves.get(this.device.businessId);
    if (saving) await saving;
    if (read !== this.loopRead || !this.screen.isOpen) return;
    const all = await this.records({ type: '3' }, () => {
      if (this.opensLoop) this.screen.toast(t('SC100087'));
      this.opensLoop = false;
    });
    if (read !== this.loopRead) return;
    this.loopRead = undefined;
    if (all) {
      const [first] = all;
      this.state.xunHuanGeShu = numberOf(first?.state) === 0 ? all.length : '';
      this.state.xunHuanBusinessId = first?.businessId ?? '0';
      this.state.xunHuanInfo = first;
    }
    if (this.opensLoop && this.screen.place.isInFront()) this.openLoop();
    this.opensLoop = false;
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
    this.opensLoop = this.loopRead !== undefined;
    if (this.opensLoop) return void this.getAllXunHuan();
    const { xunHuanBusinessId, xunHuanInfo } = this.state;
    if (!xunHuanBusinessId) return this.screen.toast(t('SC100087'));
    const deviceBusinessId = this.device.businessId;
    this.screen.place.navigate('XiuGaiJiDianQiXunHuanScreen', { deviceBusinessId, xunHuanInfo, ...this.channelParams });
  }
}

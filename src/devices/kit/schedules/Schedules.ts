/** How many timers, delays and loops the back end keeps for a device, and the doors to them. */
import { type Screen, watched } from '../../../navigation/Screen';
import { limit } from '../../../platform/waiting';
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

/** By device, the last change of a loop. Its screen may be left and opened again before the answer. */
const loopChanges = new Map<string, Promise<void>>();

/** One after the other. No screen reads this device's loop before they have ended, or are lost: it might not be there yet. */
export function changeLoop(businessId: string, change: () => Promise<void>): Promise<void> {
  const changed = Promise.resolve(loopChanges.get(businessId)).then(change);
  loopChanges.set(businessId, Promise.race([changed, new Promise<void>(lost => void limit(30_000, lost))]));
  return changed;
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

  /** Tells whether the back end has told it. */
  async getAllXunHuan(lost?: () => void): Promise<boolean> {
    if (loopChanges.has(this.device.businessId)) await loopChanges.get(this.device.businessId);
    const all = await this.records({ type: '3' }, lost);
    if (!all) return false;
    const [first] = all;
    this.state.xunHuanGeShu = numberOf(first?.state) === 0 ? all.length : '';
    this.state.xunHuanBusinessId = first?.businessId ?? '0';
    this.state.xunHuanInfo = first;
    return true;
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

  /** As it is now: another phone may have made the loop since the page opened, and it must not be offered as a new one. */
  openLoop(): Promise<void> {
    return this.screen.order(async isAwaited => {
      const isRead = await this.getAllXunHuan(() => {
        if (!isAwaited()) return;
        this.screen.toast(t('SC100087'));
        this.screen.awaited.lift?.();
      });
      if (!isRead || !isAwaited()) return;
      const loop = { deviceBusinessId: this.device.businessId, xunHuanInfo: this.state.xunHuanInfo };
      this.screen.place.navigate('XiuGaiJiDianQiXunHuanScreen', { ...loop, ...this.channelParams });
    });
  }
}

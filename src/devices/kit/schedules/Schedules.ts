/** How many timers, delays and loops the back end keeps for a device, and the doors to them. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { startTimeout } from '../../../platform/timers';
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
const pendingLoopChanges = new Map<string, Promise<void>>();

/** One after the other. No screen reads this device's loop before they have ended, or are lost: it might not be there yet. */
export function queueLoopChange(businessId: string, change: () => Promise<void>): Promise<void> {
  const result = Promise.resolve(pendingLoopChanges.get(businessId)).then(change);
  pendingLoopChanges.set(
    businessId,
    Promise.race([result, new Promise<void>(resolve => void startTimeout(30_000, resolve))]),
  );
  return result;
}

/** Timers, delays and the loop of a device, or of one channel of it. */
export class Schedules {
  readonly state = observableState({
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
    private readonly routeOptions: { listsGetChannelAsIs?: boolean } = {},
  ) {}

  open(): void {
    void this.getAllDingShi();
    void this.getAllYanShi();
    void this.getAllXunHuan();
    this.reloadOnChanges();
  }

  /** Asks again whenever one of the lists has changed. */
  reloadOnChanges(): void {
    this.screen.listen('refDingShiGeShuList', () => void this.getAllDingShi());
    this.screen.listen('refYanShiGeShuList', () => void this.getAllYanShi());
    this.screen.listen('refSheBeiXunHuan', () => void this.getAllXunHuan());
  }

  private async loadRecords(
    filter: { type?: '2' | '3' },
    onNoAnswer?: () => void,
  ): Promise<DingShiRecord[] | undefined> {
    const values: Record<string, Value> = { userDeviceBusinessId: this.device.businessId, ...filter, ...this.channel };
    const endpoint = {
      path: '/api/device/getAllDingShi',
      params: Object.keys(values),
      signInExpiryField: 'never',
    } as const;
    const answer = await this.screen.loadOrShowRefusal<DingShiRecord[]>(endpoint, values, onNoAnswer);
    return answer && (Array.isArray(answer.result) ? answer.result : []);
  }

  async getAllDingShi(): Promise<void> {
    const timers = await this.loadRecords({});
    if (timers) this.state.dingShiQiGeShu = timers.length;
  }

  async getAllYanShi(): Promise<void> {
    const delays = await this.loadRecords({ type: '2' });
    if (delays) this.state.yanShiGeShu = delays.length;
  }

  /** Tells whether the back end has told it. */
  async getAllXunHuan(onNoAnswer?: () => void): Promise<boolean> {
    if (pendingLoopChanges.has(this.device.businessId)) await pendingLoopChanges.get(this.device.businessId);
    const loops = await this.loadRecords({ type: '3' }, onNoAnswer);
    if (!loops) return false;
    const [firstLoop] = loops;
    this.state.xunHuanGeShu = numberOf(firstLoop?.state) === 0 ? loops.length : '';
    this.state.xunHuanBusinessId = firstLoop?.businessId ?? '0';
    this.state.xunHuanInfo = firstLoop;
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
    return { businessId, macAddress, ...(this.routeOptions.listsGetChannelAsIs ? this.channel : this.channelParams) };
  }

  openTimers(): void {
    this.screen.navigation.navigate('JiDianQiDingShiScreen', this.listParams);
  }

  openDelays(): void {
    this.screen.navigation.navigate('JiDianQiYanShiScreen', this.listParams);
  }

  /** As it is now: another phone may have made the loop since the page opened, and it must not be offered as a new one. */
  openLoop(): Promise<void> {
    return this.screen.runWithOverlay(async isStillWaiting => {
      const isLoaded = await this.getAllXunHuan(() => {
        if (!isStillWaiting()) return;
        this.screen.toast(t('SC100087'));
        this.screen.waitingOverlay.hide?.();
      });
      if (!isLoaded || !isStillWaiting()) return;
      const loopParams = { deviceBusinessId: this.device.businessId, xunHuanInfo: this.state.xunHuanInfo };
      this.screen.navigation.navigate('XiuGaiJiDianQiXunHuanScreen', { ...loopParams, ...this.channelParams });
    });
  }
}

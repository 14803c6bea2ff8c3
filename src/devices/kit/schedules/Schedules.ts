/** Counts the timers, delays and loops that the back end stores for a device, and opens their screens. */
import { type LoadOptions, type Screen, observableState } from '../../../navigation/Screen';
import { startTimeout } from '../../../platform/timers';
import { t } from '../../../shell/i18n';
import type { Value } from '../../../shell/backEnd/rest';
import type { DeviceRecord } from '../../record';
import { parseNumber } from '../readings/parseNumber';
import { type RecordType, recordTypes } from './recordCodes';

/** A timer, delay or loop. The other fields are only used by the screens that edit them. */
export interface DingShiRecord {
  businessId: string;
  /** 0 or "0" means that it is switched on. */
  state: number | string;
  [field: string]: unknown;
}

/**
 * The requests that save a device's loop, by `businessId`. Such a request may still be running when the user opens the
 * loop again.
 */
const pendingLoopChanges = new Map<string, Promise<void>>();

/**
 * Runs the changes of a device's loop one after another. `getAllXunHuan` ("get all loops") waits for the last change,
 * for up to 30 s. Otherwise, it wouldn't find a loop that is just being created.
 */
export function queueLoopChange(businessId: string, change: () => Promise<void>): Promise<void> {
  const previousChange = Promise.resolve(pendingLoopChanges.get(businessId));
  const result = previousChange.then(change);
  // Don't wait forever for a request without a response.
  const timeout = new Promise<void>(resolve => void startTimeout(30_000, resolve));
  pendingLoopChanges.set(businessId, Promise.race([result, timeout]));
  return result;
}

/** The timers, delays and loops of a device or of one of its channels. */
export class Schedules {
  readonly state = observableState({
    /** The number of timers. */
    dingShiQiGeShu: 0,
    /** The number of delays. */
    yanShiGeShu: 0,
    /** The number of loops. Empty if there is none, or if it is switched off. */
    xunHuanGeShu: 0 as number | '',
    /** The `businessId` of the loop. Empty until the back end responds, and "0" if there is no loop. */
    xunHuanBusinessId: '',
    /** The loop. `undefined` if there is none. */
    xunHuanInfo: undefined as DingShiRecord | undefined,
  });

  constructor(
    private readonly screen: Screen,
    private readonly device: Pick<DeviceRecord, 'businessId' | 'macAddress'> & { productClassifyBusinessId?: string },
    /** The number of the channel (`fenLu`). The back end expects a number for some families, and a text for others. */
    private readonly channel: { fenLu?: number | string } = {},
    /** Whether the screens with the timers and delays get `channel` unchanged, instead of `channelParams`. */
    private readonly routeOptions: { passesChannelUnchanged?: boolean } = {},
  ) {}

  /**
   * Call this when the screen opens. Loads the timers, delays and loop, now and whenever another screen has changed
   * them.
   */
  load(): void {
    void this.getAllDingShi();
    void this.getAllYanShi();
    void this.getAllXunHuan();
    this.reloadOnChanges();
  }

  /** Reloads the timers, delays or loop when another screen has changed them. */
  reloadOnChanges(): void {
    this.screen.listen('refDingShiGeShuList', () => void this.getAllDingShi());
    this.screen.listen('refYanShiGeShuList', () => void this.getAllYanShi());
    this.screen.listen('refSheBeiXunHuan', () => void this.getAllXunHuan());
  }

  /** Loads the timers, or with a `type`, the delays or loops. Resolves to `undefined` if this fails. */
  private async loadRecords(
    filter: { type?: RecordType },
    options?: LoadOptions,
  ): Promise<DingShiRecord[] | undefined> {
    const values: Record<string, Value> = { userDeviceBusinessId: this.device.businessId, ...filter, ...this.channel };
    const endpoint = {
      path: '/api/device/getAllDingShi',
      params: Object.keys(values),
      signInExpiryField: 'none',
    } as const;
    const answer = await this.screen.loadOrShowError<DingShiRecord[]>(endpoint, values, options);
    if (!answer) return undefined;
    return Array.isArray(answer.result) ? answer.result : [];
  }

  /** Loads the number of timers. */
  async getAllDingShi(): Promise<void> {
    const timers = await this.loadRecords({});
    if (timers) this.state.dingShiQiGeShu = timers.length;
  }

  /** Loads the number of delays. */
  async getAllYanShi(): Promise<void> {
    const delays = await this.loadRecords({ type: recordTypes.delay });
    if (delays) this.state.yanShiGeShu = delays.length;
  }

  /** Loads the loop. Resolves to `false` if the back end returns an error. */
  async getAllXunHuan(options?: LoadOptions): Promise<boolean> {
    if (pendingLoopChanges.has(this.device.businessId)) await pendingLoopChanges.get(this.device.businessId);
    const loops = await this.loadRecords({ type: recordTypes.loop }, options);
    if (!loops) return false;
    const [firstLoop] = loops;
    this.state.xunHuanGeShu = parseNumber(firstLoop?.state) === 0 ? loops.length : '';
    this.state.xunHuanBusinessId = firstLoop?.businessId ?? '0';
    this.state.xunHuanInfo = firstLoop;
    return true;
  }

  /** The route parameters for the channel. The next screens offer the commands that belong to the product class. */
  private get channelParams() {
    const { fenLu } = this.channel;
    const { productClassifyBusinessId } = this.device;
    return fenLu === undefined ? {} : { fenLu: String(fenLu), productClassifyBusinessId };
  }

  private get listParams() {
    const { businessId, macAddress } = this.device;
    const channelParams = this.routeOptions.passesChannelUnchanged ? this.channel : this.channelParams;
    return { businessId, macAddress, ...channelParams };
  }

  openTimers(): void {
    this.screen.navigation.navigate('JiDianQiDingShiScreen', this.listParams);
  }

  openDelays(): void {
    this.screen.navigation.navigate('JiDianQiYanShiScreen', this.listParams);
  }

  /**
   * Loads the loop again and opens its editor. Without the reload, the editor would offer to create a loop that another
   * phone has already created.
   */
  openLoop(): Promise<void> {
    return this.screen.runWithOverlay(async isStillWaiting => {
      const onMissingAnswer = () => {
        if (!isStillWaiting()) return;
        this.screen.toast(t('SC100087'));
        this.screen.waitingOverlay.hide?.();
      };
      const isLoaded = await this.getAllXunHuan({ onMissingAnswer });
      if (!isLoaded || !isStillWaiting()) return;
      const loopParams = { deviceBusinessId: this.device.businessId, xunHuanInfo: this.state.xunHuanInfo };
      this.screen.navigation.navigate('XiuGaiJiDianQiXunHuanScreen', { ...loopParams, ...this.channelParams });
    });
  }
}

/** The list of the timers or delays of a device, or of one of its channels. */
import type { RouteName } from '../../../navigation/routes';
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { emit } from '../../../shell/events';
import type { TextKey } from '../../../shell/i18n';
import { asText } from '../../../shell/backEnd/records';
import { type Endpoint, request, type Value } from '../../../shell/backEnd/rest';
import { BrokerLink } from '../../kit/link/BrokerLink';
import { loadList } from '../../kit/lists/loadList';
import { findNextRun, getStartOfMinute } from '../../kit/schedules/findNextRun';
import { recordStates, recordTypes } from '../../kit/schedules/recordCodes';
import type { CardLines } from '../EntryCard';
import type { DeleteDialogTexts } from './DeleteRecordDialog';
import { formatDelay, jiSuanKaiShiShiJian, parseDuration } from './delay';
import { formatDelayLines, formatTimerLines } from './recordLines';
import { endpoints, type DingShiRecord, formatFieldsForBackEnd, parseDingShiRecords, showLoadFailure } from './record';

/** What differs between the list of timers and the list of delays. */
export interface RecordKind {
  loadEndpoint: Endpoint;
  /** Sent to `loadEndpoint` in addition to the device and the channel. */
  loadParams: Record<string, string>;
  switchEndpoint: Endpoint;
  updateEndpoint: Endpoint;
  /**
   * The delay before the list reloads when the device has run a timer or delay, in ms. The back end needs this long to
   * mark the record as completed.
   */
  reloadDelay: number;
  /** Makes this list reload. */
  reloadEvent: 'refDingShiList' | 'refYanShiShiList';
  /** Makes the device's screen reload the number of records. */
  countEvent: 'refDingShiGeShuList' | 'refYanShiGeShuList';
  /** The text on the card of a record. */
  formatLines: (record: DingShiRecord) => CardLines;
  emptyTexts: TextKey[];
  deleteTexts: DeleteDialogTexts;
  addRoute: RouteName;
  editRoute: RouteName;
}

export const recordKinds = {
  timer: {
    loadEndpoint: endpoints.getTimers,
    loadParams: { deviceLine: '' },
    switchEndpoint: endpoints.switchTimer,
    updateEndpoint: endpoints.updateTimer,
    reloadDelay: 10_000,
    reloadEvent: 'refDingShiList',
    countEvent: 'refDingShiGeShuList',
    formatLines: formatTimerLines,
    emptyTexts: ['SC100027', 'SC100028'],
    deleteTexts: ['SC100029', 'SC100030', 'SC100031'],
    addRoute: 'TianJiaJiDianQiDingShiScreen',
    editRoute: 'XiuGaiJiDianQiDingShiScreen',
  },
  delay: {
    loadEndpoint: endpoints.getDelays,
    loadParams: { type: recordTypes.delay },
    switchEndpoint: endpoints.switchDelay,
    updateEndpoint: endpoints.updateDelay,
    reloadDelay: 5000,
    reloadEvent: 'refYanShiShiList',
    countEvent: 'refYanShiGeShuList',
    formatLines: formatDelayLines,
    emptyTexts: ['SC100074', 'SC100075'],
    deleteTexts: ['SC100076', 'SC100077', 'SC100078'],
    addRoute: 'TianJiaJiDianQiYanShiScreen',
    editRoute: 'XiuGaiJiDianQiYanShiScreen',
  },
} satisfies Record<string, RecordKind>;

export interface RecordListParams {
  /** The id of the device. */
  businessId: string;
  macAddress: string;
  /** The channel. */
  fenLu?: string | number;
  productClassifyBusinessId?: string;
}

/**
 * Returns new times for a delay, or for a timer that runs only once, if it has run or its time has passed. Otherwise,
 * returns `undefined`, because the record keeps its times.
 */
function createNextRun(record: DingShiRecord): Record<string, string> | undefined {
  const { type, zhiXingTime, zhiXingWanCheng } = record;
  if (zhiXingTime === undefined) return undefined;
  const isOver = zhiXingWanCheng || zhiXingTime < getStartOfMinute().getTime();
  if (!isOver) return undefined;
  if (type === recordTypes.delay) {
    const duration = parseDuration(record);
    return formatDelay(duration, jiSuanKaiShiShiJian(duration));
  }
  if (type === recordTypes.once) {
    const time = new Date(zhiXingTime);
    return { zhiXingTime: DateUtils.formatBjTime(findNextRun(time, new Date(), time)) };
  }
  return undefined;
}

export class RecordList extends Screen<RecordListParams> {
  readonly state = observableState({
    /** The timers or delays. `undefined` until they were loaded. */
    dingShiList: undefined as DingShiRecord[] | undefined,
    /** Whether the records could not be loaded. */
    hasLoadingFailed: false,
    /** The record in the dialog that asks whether to delete it. */
    recordToDelete: undefined as DingShiRecord | undefined,
  });
  private readonly userDeviceBusinessId = this.params.businessId;
  /** The device sends a message on this topic when it has run a record. */
  private readonly runTopic = `returntimerstate${this.params.macAddress}`;

  private readonly link: BrokerLink = new BrokerLink(this, {
    connectQjMqtt: () => this.link.subscribe(this.runTopic, 0),
    reportHandlers: {},
    // The content of the message does not matter, as long as it can be parsed.
    onMessage: ({ destinationName }, message) => {
      const hasRun = destinationName === this.runTopic && message !== undefined;
      if (hasRun) this.runAfter(this.kind.reloadDelay, () => void this.getAllDingShi());
    },
  });

  constructor(
    navigation: ScreenNavigation<RecordListParams>,
    readonly kind: RecordKind,
  ) {
    super(navigation);
  }

  protected override onOpen(): void {
    void this.getAllDingShi();
    this.listen(this.kind.reloadEvent, () => this.getAllDingShi());
    this.link.open();
  }

  protected override notifyScreensBelow(): void {
    emit(this.kind.countEvent);
  }

  protected override onClose(): void {
    emit('refSheBeiZaiXian');
  }

  /** Selects the records of this list for a request. */
  private get listFilter() {
    const { userDeviceBusinessId, kind } = this;
    return { userDeviceBusinessId, ...kind.loadParams, fenLu: asText(this.params.fenLu) };
  }

  /** Loads the timers or delays. */
  getAllDingShi(): Promise<void> {
    return loadList(
      this,
      this.state,
      this.kind.loadEndpoint,
      this.listFilter,
      result => (this.state.dingShiList = parseDingShiRecords(result)),
    );
  }

  /** Enables or disables a record. */
  updateState({ type, zhiXingCommandBusinessid, businessId, state }: DingShiRecord): Promise<void> {
    const newState = state === recordStates.enabled ? recordStates.disabled : recordStates.enabled;
    const values = { type, zhiXingCommandBusinessid, businessId, state: newState };
    const runsOnce = type !== recordTypes.weekly;
    const mayNeedNewDate = runsOnce && newState === recordStates.enabled;
    return this.runWithOverlay(async () => {
      // If this fails, the record stays disabled.
      const canSwitch = mayNeedNewDate ? await this.saveNextRun(businessId) : true;
      if (canSwitch) await this.sendChange(this.kind.switchEndpoint, values);
      else if (this.isOpen) void this.getAllDingShi();
    });
  }

  /**
   * Saves a new date for a delay, or for a timer that runs only once, if its date has passed. With the old date, the
   * record would never run. A delay starts again, and a timer runs at the next moment with the same time of day.
   *
   * Returns `false` and shows an error if the record could not be loaded or saved.
   */
  private async saveNextRun(businessId: string): Promise<boolean> {
    // Unlike `sendRequest`, `request` also resolves if the user leaves the list meanwhile.
    const send = (endpoint: Endpoint, values: Record<string, Value>) =>
      request(endpoint, values).catch(() => undefined);
    const { loadEndpoint, updateEndpoint } = this.kind;
    // Load the record again, because another phone may have changed it.
    const loadedAnswer = await send(loadEndpoint, this.listFilter);
    if (!loadedAnswer?.success) {
      if (this.isOpen) showLoadFailure(this, loadEndpoint, loadedAnswer);
      return false;
    }
    const storedRecord = parseDingShiRecords(loadedAnswer.result).find(record => record.businessId === businessId);
    const nextRun = storedRecord && createNextRun(storedRecord);
    if (!nextRun) return true;
    const { userDeviceBusinessId } = this;
    const values = { ...formatFieldsForBackEnd(storedRecord), ...nextRun, businessId, userDeviceBusinessId };
    const answer = await send(updateEndpoint, values);
    if (answer?.success) return true;
    if (this.isOpen) this.showFailure(updateEndpoint, answer);
    return false;
  }

  /** Deletes `recordToDelete`. Runs when the user has confirmed this. */
  async deleteDingShi(): Promise<void> {
    const { recordToDelete } = this.state;
    this.state.recordToDelete = undefined;
    if (!recordToDelete) return;
    const { businessId } = recordToDelete;
    await this.runWithOverlay(() => this.sendChange(endpoints.deleteDingShi, { businessId }));
  }

  private async sendChange(endpoint: Endpoint, values: Record<string, string>): Promise<void> {
    const { userDeviceBusinessId } = this;
    const onAnswerAfterClose = () => this.notifyScreensBelow();
    const answer = await this.sendRequest(endpoint, { ...values, userDeviceBusinessId }, { onAnswerAfterClose });
    this.showResult(endpoint, answer);
    // Reload even after a failure: the change may have been stored, or another phone may have deleted the record.
    const reload = this.getAllDingShi();
    // Without a response, don't wait for the list, because there may be no connection.
    if (answer) await reload;
  }

  private get deviceParams() {
    const { businessId: deviceBusinessId, productClassifyBusinessId } = this.params;
    return { deviceBusinessId, productClassifyBusinessId };
  }

  addRecord(): void {
    this.navigation.navigate(this.kind.addRoute, { ...this.deviceParams, fenLu: this.params.fenLu });
  }

  editRecord(record: DingShiRecord): void {
    this.navigation.navigate(this.kind.editRoute, { ...record, ...this.deviceParams });
  }
}

/** The timers or the delays of a device, or of one channel of it. */
import type { RouteName } from '../../../navigation/routes';
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import type { TextKey } from '../../../shell/i18n';
import { asText } from '../../../shell/backEnd/records';
import type { Endpoint } from '../../../shell/backEnd/rest';
import { DeviceLink } from '../../kit/link/DeviceLink';
import { readList } from '../../kit/lists/readList';
import type { Lines } from '../EntryCard';
import type { QuestionTexts } from './DeleteQuestion';
import { delayLines, timerLines } from './lines';
import { endpoints, type DingShiRecord, parseDingShiRecords } from './record';

export interface RecordKind {
  loadEndpoint: Endpoint;
  /** What the load asks for beside the device and its channel. */
  loadParams: Record<string, string>;
  switchEndpoint: Endpoint;
  /** The back end notes a run some time after the device has told of it. */
  reloadDelay: number;
  reloadOn: 'refDingShiList' | 'refYanShiShiList';
  countEvent: 'refDingShiGeShuList' | 'refYanShiGeShuList';
  lines: (record: DingShiRecord) => Lines;
  emptyTexts: TextKey[];
  deleteTexts: QuestionTexts;
  addRoute: RouteName;
  editRoute: RouteName;
}

export const recordKinds = {
  timer: {
    loadEndpoint: endpoints.getTimers,
    loadParams: { deviceLine: '' },
    switchEndpoint: endpoints.switchTimer,
    reloadDelay: 10_000,
    reloadOn: 'refDingShiList',
    countEvent: 'refDingShiGeShuList',
    lines: timerLines,
    emptyTexts: ['SC100027', 'SC100028'],
    deleteTexts: ['SC100029', 'SC100030', 'SC100031'],
    addRoute: 'TianJiaJiDianQiDingShiScreen',
    editRoute: 'XiuGaiJiDianQiDingShiScreen',
  },
  delay: {
    loadEndpoint: endpoints.getDelays,
    loadParams: { type: '2' },
    switchEndpoint: endpoints.switchDelay,
    reloadDelay: 5000,
    reloadOn: 'refYanShiShiList',
    countEvent: 'refYanShiGeShuList',
    lines: delayLines,
    emptyTexts: ['SC100074', 'SC100075'],
    deleteTexts: ['SC100076', 'SC100077', 'SC100078'],
    addRoute: 'TianJiaJiDianQiYanShiScreen',
    editRoute: 'XiuGaiJiDianQiYanShiScreen',
  },
} satisfies Record<string, RecordKind>;

export interface RecordListParams {
  /** The device's. */
  businessId: string;
  macAddress: string;
  fenLu?: string | number;
  productClassifyBusinessId?: string;
}

export class RecordList extends Screen<RecordListParams> {
  readonly state = observableState({
    /** Nothing until the back end has told it. */
    dingShiList: undefined as DingShiRecord[] | undefined,
    isLost: false,
    /** The record that the question before deleting is about. */
    deleting: undefined as DingShiRecord | undefined,
  });
  private readonly userDeviceBusinessId = this.params.businessId;
  private readonly runTopic = `returntimerstate${this.params.macAddress}`;

  private readonly link: DeviceLink = new DeviceLink(this, {
    connectQjMqtt: () => this.link.subscribe(this.runTopic, 0),
    reportHandlers: {},
    // Whatever can be read tells of a run, be it a record or not.
    onMessage: ({ destinationName }, message) => {
      if (destinationName === this.runTopic && message !== undefined)
        this.runAfter(this.kind.reloadDelay, () => void this.getAllDingShi());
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
    this.listen(this.kind.reloadOn, () => this.getAllDingShi());
    this.link.open();
  }

  /** The device's page counts them. */
  protected override notifyScreensBelow(): void {
    emit(this.kind.countEvent);
  }

  protected override onClose(): void {
    emit('refSheBeiZaiXian');
  }

  getAllDingShi(): Promise<void> {
    const { userDeviceBusinessId, kind } = this;
    const fenLu = asText(this.params.fenLu);
    const values = { userDeviceBusinessId, ...kind.loadParams, fenLu };
    return readList(
      this,
      this.state,
      kind.loadEndpoint,
      values,
      result => (this.state.dingShiList = parseDingShiRecords(result)),
    );
  }

  updateState({ type, zhiXingCommandBusinessid, businessId, state }: DingShiRecord): Promise<void> {
    return this.send(this.kind.switchEndpoint, {
      type,
      zhiXingCommandBusinessid,
      businessId,
      state: state === '0' ? '1' : '0',
    });
  }

  async deleteDingShi(): Promise<void> {
    const { deleting } = this.state;
    this.state.deleting = undefined;
    if (deleting) await this.send(endpoints.deleteDingShi, { businessId: deleting.businessId });
  }

  private send(endpoint: Endpoint, values: Record<string, string>): Promise<void> {
    return this.runWithOverlay(async () => {
      const { userDeviceBusinessId } = this;
      const answer = await this.sendRequest(endpoint, { ...values, userDeviceBusinessId }, () =>
        this.notifyScreensBelow(),
      );
      if (!answer) return;
      this.toast((answer.success ? answer.successMsg : answer.errorMsg)?.[0]);
      // Also after a refusal: another phone may have deleted the record.
      await this.getAllDingShi();
    });
  }

  private get deviceParams() {
    const { businessId: deviceBusinessId, productClassifyBusinessId } = this.params;
    return { deviceBusinessId, productClassifyBusinessId };
  }

  add(): void {
    this.navigation.navigate(this.kind.addRoute, { ...this.deviceParams, fenLu: this.params.fenLu });
  }

  change(record: DingShiRecord): void {
    this.navigation.navigate(this.kind.editRoute, { ...record, ...this.deviceParams });
  }
}

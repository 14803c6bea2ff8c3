/** The timers or the delays of a device, or of one channel of it. */
import type { RouteName } from '../../../navigation/routes';
import { type Place, Screen, watched } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import type { TextKey } from '../../../shell/i18n';
import { text } from '../../../shell/backEnd/records';
import type { Endpoint } from '../../../shell/backEnd/rest';
import { DeviceLink } from '../../kit/line/DeviceLink';
import { readList } from '../../kit/lists/readList';
import type { Lines } from '../EntryCard';
import type { QuestionTexts } from './DeleteQuestion';
import { delayLines, timerLines } from './lines';
import { calls, type DingShiRecord, readRecords } from './record';

export interface RecordKind {
  load: Endpoint;
  /** What the load asks for beside the device and its channel. */
  asks: Record<string, string>;
  switch: Endpoint;
  /** The back end notes a run some time after the device has told of it. */
  reloadAfter: number;
  reloadOn: 'refDingShiList' | 'refYanShiShiList';
  countEvent: 'refDingShiGeShuList' | 'refYanShiGeShuList';
  lines: (record: DingShiRecord) => Lines;
  empty: TextKey[];
  question: QuestionTexts;
  add: RouteName;
  change: RouteName;
}

export const recordKinds = {
  timer: {
    load: calls.getTimers,
    asks: { deviceLine: '' },
    switch: calls.switchTimer,
    reloadAfter: 10_000,
    reloadOn: 'refDingShiList',
    countEvent: 'refDingShiGeShuList',
    lines: timerLines,
    empty: ['SC100027', 'SC100028'],
    question: ['SC100029', 'SC100030', 'SC100031'],
    add: 'TianJiaJiDianQiDingShiScreen',
    change: 'XiuGaiJiDianQiDingShiScreen',
  },
  delay: {
    load: calls.getDelays,
    asks: { type: '2' },
    switch: calls.switchDelay,
    reloadAfter: 5000,
    reloadOn: 'refYanShiShiList',
    countEvent: 'refYanShiGeShuList',
    lines: delayLines,
    empty: ['SC100074', 'SC100075'],
    question: ['SC100076', 'SC100077', 'SC100078'],
    add: 'TianJiaJiDianQiYanShiScreen',
    change: 'XiuGaiJiDianQiYanShiScreen',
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
  readonly state = watched({
    /** Nothing until the back end has told it. */
    dingShiList: undefined as DingShiRecord[] | undefined,
    isLost: false,
    /** The record that the question before deleting is about. */
    deleting: undefined as DingShiRecord | undefined,
  });
  private readonly userDeviceBusinessId = this.params.businessId;
  private readonly runs = `returntimerstate${this.params.macAddress}`;

  private readonly link: DeviceLink = new DeviceLink(this, {
    connectQjMqtt: () => this.link.subscribe(this.runs, 0),
    reports: {},
    // Whatever can be read tells of a run, be it a record or not.
    heard: ({ destinationName }, said) => {
      if (destinationName === this.runs && said !== undefined)
        this.later(this.kind.reloadAfter, () => void this.getAllDingShi());
    },
  });

  constructor(
    place: Place<RecordListParams>,
    readonly kind: RecordKind,
  ) {
    super(place);
  }

  protected override open(): void {
    void this.getAllDingShi();
    this.listen(this.kind.reloadOn, () => this.getAllDingShi());
    this.link.open();
  }

  /** The device's page counts them. */
  protected override tellBelow(): void {
    emit(this.kind.countEvent);
  }

  protected override close(): void {
    emit('refSheBeiZaiXian');
  }

  getAllDingShi(): Promise<void> {
    const { userDeviceBusinessId, kind } = this;
    const fenLu = text(this.params.fenLu);
    const values = { userDeviceBusinessId, ...kind.asks, fenLu };
    return readList(this, this.state, kind.load, values, result => (this.state.dingShiList = readRecords(result)));
  }

  updateState({ type, zhiXingCommandBusinessid, businessId, state }: DingShiRecord): Promise<void> {
    return this.send(this.kind.switch, {
      type,
      zhiXingCommandBusinessid,
      businessId,
      state: state === '0' ? '1' : '0',
    });
  }

  async deleteDingShi(): Promise<void> {
    const { deleting } = this.state;
    this.state.deleting = undefined;
    if (deleting) await this.send(calls.deleteDingShi, { businessId: deleting.businessId });
  }

  private send(endpoint: Endpoint, values: Record<string, string>): Promise<void> {
    return this.order(async () => {
      const { userDeviceBusinessId } = this;
      const answer = await this.ask(endpoint, { ...values, userDeviceBusinessId }, () => this.tellBelow());
      if (!answer) return;
      this.toast((answer.success ? answer.successMsg : answer.errorMsg)?.[0]);
      // Also after a refusal: another phone may have deleted the record.
      await this.getAllDingShi();
    });
  }

  private get device() {
    const { businessId: deviceBusinessId, productClassifyBusinessId } = this.params;
    return { deviceBusinessId, productClassifyBusinessId };
  }

  add(): void {
    this.place.navigate(this.kind.add, { ...this.device, fenLu: this.params.fenLu });
  }

  change(record: DingShiRecord): void {
    this.place.navigate(this.kind.change, { ...record, ...this.device });
  }
}

/** The list of the slots of a device's schedule. The user can change and disable slots, but not add or delete them. */
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { keepChinese, joinTexts, t } from '../../../shell/i18n';
import { daysFromMask, getChongFuStr } from '../../../widgets/wheels/week';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { BrokerLink, repeatQueriesWhenOnline } from '../../kit/link/BrokerLink';
import { ListRequest } from '../../kit/lists/ListRequest';
import type { CardLines } from '../EntryCard';
import { endLabel, type CreateSlotKind, formatSlotValue, type SlotKind, startLabel } from './slotKinds';
import {
  createChangedSlot,
  parseReportedUnit,
  parseSlots,
  type ScheduleParams,
  type SlotChanges,
  type TempReserveSlot,
  messages,
  formatSlotTime,
  getScheduleTopics,
} from './slot';
import { createTimeChanges, findNextStart } from './slotTimes';

export class SlotList extends Screen<ScheduleParams> {
  readonly state = observableState({
    /** `undefined` until the device sends it. */
    list: undefined as TempReserveSlot[] | undefined,
    /** The unit of the listed slots. */
    unit: this.params.unit,
  });
  /**
   * The unit that the device has reported last. When somebody changes the unit, the device converts its slots, so the
   * next list has this unit.
   */
  private presentUnit = this.params.unit;
  readonly listRequest = new ListRequest(this, () => this.link.sendWhenConnected(() => this.findtemp()));
  readonly busy = new BusyOverlay(this);
  private readonly topics = getScheduleTopics(this.params.macAddress);

  private readonly link: BrokerLink = new BrokerLink(this, {
    refreshOn: ['refFenDuanWenKong'],
    connectQjMqtt: () => {
      this.findtemp();
      this.link.subscribe(this.topics.fromDevice, 0);
    },
    needsData: () => !this.state.list,
    reportHandlers: {
      ...repeatQueriesWhenOnline(this.params.macAddress ?? ''),
      [`PROWT${this.params.macAddress}`]: report => {
        const unit = parseReportedUnit(report);
        if (!unit || unit === this.presentUnit) return;
        this.presentUnit = unit;
        this.findtemp();
      },
      [this.topics.fromDevice]: {
        list: ({ alarm }) => {
          this.state.unit = this.presentUnit;
          // A message without the array says nothing about the slots, so keep the known ones.
          this.state.list = Array.isArray(alarm) ? parseSlots(alarm) : (this.state.list ?? []);
          this.listRequest.stopWaiting();
          this.busy.hide();
        },
      },
    },
  });

  constructor(
    navigation: ScreenNavigation<ScheduleParams>,
    private readonly createKind: CreateSlotKind,
  ) {
    super(navigation);
  }

  private get kind(): SlotKind {
    return this.createKind({ ...this.params, unit: this.state.unit });
  }

  protected override onOpen(): void {
    this.link.open();
    this.listRequest.startWaiting();
  }

  /** Queries the slots. */
  private findtemp(): void {
    this.link.publish(this.topics.toDevice, messages.findtemp());
  }

  /** Enables or disables a slot. The list shows the change when the device has replied. */
  updateState(slot: TempReserveSlot): void {
    this.busy.caoZuoZhongEnable();
    const changes = slot.enabled ? { enabled: 0 } : { enabled: 1, ...this.createNextRun(slot) };
    const switchedSlot = createChangedSlot(slot, changes);
    this.link.sendWhenConnected(() => this.link.publish(this.topics.toDevice, messages.addtemp(switchedSlot)));
  }

  /**
   * If the slot runs only once and this run is over, returns the times of the next run. A slot that was never set has
   * no time of day for that: its start is 0.
   */
  private createNextRun(slot: TempReserveSlot): SlotChanges {
    const { weekMask, start, end } = slot;
    const isRepeated = weekMask !== 0;
    const wasNeverSet = start === 0;
    if (isRepeated || wasNeverSet) return {};
    const endDate = this.kind.hasEnd && end ? new Date(end) : undefined;
    const nextStart = findNextStart(new Date(start), endDate, slot);
    const keepsStart = nextStart.getTime() === start;
    return keepsStart ? {} : createTimeChanges(nextStart, endDate);
  }

  editSlot(value: TempReserveSlot): void {
    this.navigation.navigate(this.kind.editorRoute, { ...this.params, unit: this.state.unit, value });
  }

  formatSlotLines({ start, end, weekMask, mode, first, second }: TempReserveSlot): CardLines {
    const { kind, params } = this;
    const createTimeLine = (label: string, ms: number | undefined) => [{ label, value: formatSlotTime(ms, weekMask) }];
    const onceText = kind.hasEnd ? keepChinese('单次执行') : t('SC100022');
    const everyText = kind.hasEnd ? keepChinese('每') : t('SC100025');
    const repetitionText = weekMask ? joinTexts(everyText, getChongFuStr(daysFromMask(weekMask).reverse())) : onceText;
    const timeLines = kind.hasEnd
      ? [createTimeLine(startLabel, start), createTimeLine(endLabel, end)]
      : [createTimeLine(`${t('SC100023')}:`, start)];
    const modeName = kind.modeNames?.[mode === 0 ? 0 : 1];
    const modeValues = modeName === undefined ? [] : [{ label: `${t('FENDUANWENKONG工作')}：`, value: modeName }];
    return [
      [{ value: repetitionText }],
      ...timeLines,
      [
        ...modeValues,
        { label: kind.listLabels[0], value: formatSlotValue(first, kind, params) + kind.unit },
        { label: kind.listLabels[1], value: formatSlotValue(second, kind, params) + kind.unit },
      ],
    ];
  }
}

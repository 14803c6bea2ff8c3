/** The slots of a device's schedule. The device decides how many there are: the user switches and changes them. */
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { keepChinese, joinTexts, t } from '../../../shell/i18n';
import { daysFromMask, getChongFuStr } from '../../../widgets/wheels/week';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { DeviceLink, presenceHandler } from '../../kit/link/DeviceLink';
import { ListRequest } from '../../kit/lists/ListRequest';
import type { Lines } from '../EntryCard';
import { endLabel, type CreateSlotKind, formatValue, type SlotKind, startLabel } from './kinds';
import {
  changeSlot,
  parseSlots,
  type ScheduleParams,
  type TempReserveSlot,
  messages,
  timeText,
  topicsOf,
} from './slot';

export class SlotList extends Screen<ScheduleParams> {
  readonly state = observableState({
    /** Nothing until the device has told it. */
    list: undefined as TempReserveSlot[] | undefined,
  });
  readonly wait = new ListRequest(this, () => this.link.command(() => this.findtemp()));
  readonly busy = new BusyOverlay(this);
  private readonly kind: SlotKind;
  private readonly topics = topicsOf(this.params.macAddress);

  private readonly link: DeviceLink = new DeviceLink(this, {
    reconnectOn: ['refFenDuanWenKong'],
    connectQjMqtt: () => {
      this.findtemp();
      this.link.subscribe(this.topics.fromDevice, 0);
    },
    needsData: () => !this.state.list,
    reportHandlers: {
      ...presenceHandler(this.params.macAddress ?? ''),
      [this.topics.fromDevice]: {
        list: ({ alarm }) => {
          // Without its array it names no slots, and takes none away.
          this.state.list = Array.isArray(alarm) ? parseSlots(alarm) : (this.state.list ?? []);
          this.wait.finish();
          this.busy.hide();
        },
      },
    },
  });

  constructor(navigation: ScreenNavigation<ScheduleParams>, createKind: CreateSlotKind) {
    super(navigation);
    this.kind = createKind(this.params);
  }

  protected override onOpen(): void {
    this.link.open();
    this.wait.start();
  }

  private findtemp(): void {
    this.link.publish(this.topics.toDevice, messages.findtemp());
  }

  /** The row changes only with the device's answer. */
  updateState(slot: TempReserveSlot): void {
    this.busy.caoZuoZhongEnable();
    const switched = changeSlot(slot, { enabled: slot.enabled ? 0 : 1 });
    this.link.command(() => this.link.publish(this.topics.toDevice, messages.addtemp(switched)));
  }

  change(value: TempReserveSlot): void {
    this.navigation.navigate(this.kind.editorRoute, { ...this.params, value });
  }

  slotLines({ start, end, weekMask, mode, first, second }: TempReserveSlot): Lines {
    const { kind, params } = this;
    const time = (label: string, ms: number | undefined) => [{ label, value: timeText(ms, weekMask) }];
    const [once, every] = kind.hasEnd ? [keepChinese('单次执行'), keepChinese('每')] : [t('SC100022'), t('SC100025')];
    return [
      [{ value: weekMask ? joinTexts(every, getChongFuStr(daysFromMask(weekMask).reverse())) : once }],
      ...(kind.hasEnd ? [time(startLabel, start), time(endLabel, end)] : [time(`${t('SC100023')}:`, start)]),
      [
        ...(kind.modes ? [{ label: `${t('FENDUANWENKONG工作')}：`, value: kind.modes[mode === 0 ? 0 : 1] }] : []),
        { label: kind.listLabels[0], value: formatValue(first, kind, params) + kind.unit },
        { label: kind.listLabels[1], value: formatValue(second, kind, params) + kind.unit },
      ],
    ];
  }
}

/** The slots of a device's schedule. The device decides how many there are: the user switches and changes them. */
import { type Place, Screen, watched } from '../../../navigation/Screen';
import { chinese, joined, t } from '../../../shell/i18n';
import { daysOfMask, getChongFuStr } from '../../../widgets/wheels/week';
import { Busy } from '../../kit/line/Busy';
import { DeviceLink, presenceOf } from '../../kit/line/DeviceLink';
import { ListWait } from '../../kit/lists/ListWait';
import type { Lines } from '../EntryCard';
import { endLabel, type KindOf, shownValue, type SlotKind, startLabel } from './kinds';
import { changed, readSlots, type ScheduleParams, type TempReserveSlot, texts, timeText, topicsOf } from './slot';

export class SlotList extends Screen<ScheduleParams> {
  readonly state = watched({
    /** Nothing until the device has told it. */
    list: undefined as TempReserveSlot[] | undefined,
  });
  readonly wait = new ListWait(this, () => this.link.command(() => this.findtemp()));
  readonly busy = new Busy(this);
  private readonly kind: SlotKind;
  private readonly topics = topicsOf(this.params.macAddress);

  private readonly link: DeviceLink = new DeviceLink(this, {
    renewOn: ['refFenDuanWenKong'],
    connectQjMqtt: () => {
      this.findtemp();
      this.link.subscribe(this.topics.fromDevice, 0);
    },
    lacks: () => !this.state.list,
    reports: {
      ...presenceOf(this.params.macAddress ?? ''),
      [this.topics.fromDevice]: {
        list: ({ alarm }) => {
          // Without its array it names no slots, and takes none away.
          this.state.list = Array.isArray(alarm) ? readSlots(alarm) : (this.state.list ?? []);
          this.wait.came();
          this.busy.answered();
        },
      },
    },
  });

  constructor(place: Place<ScheduleParams>, kindOf: KindOf) {
    super(place);
    this.kind = kindOf(this.params);
  }

  protected override open(): void {
    this.link.open();
    this.wait.begin();
  }

  private findtemp(): void {
    this.link.publish(this.topics.toDevice, texts.findtemp());
  }

  /** The row changes only with the device's answer. */
  updateState(slot: TempReserveSlot): void {
    this.busy.caoZuoZhongEnable();
    const switched = changed(slot, { enabled: slot.enabled ? 0 : 1 });
    this.link.command(() => this.link.publish(this.topics.toDevice, texts.addtemp(switched)));
  }

  change(value: TempReserveSlot): void {
    this.place.navigate(this.kind.editor, { ...this.params, value });
  }

  linesOf({ start, end, weekMask, mode, first, second }: TempReserveSlot): Lines {
    const { kind, params } = this;
    const time = (label: string, ms: number | undefined) => [{ label, value: timeText(ms, weekMask) }];
    const [once, every] = kind.lasts ? [chinese('单次执行'), chinese('每')] : [t('SC100022'), t('SC100025')];
    return [
      [{ value: weekMask ? joined(every, getChongFuStr(daysOfMask(weekMask).reverse())) : once }],
      ...(kind.lasts ? [time(startLabel, start), time(endLabel, end)] : [time(`${t('SC100023')}:`, start)]),
      [
        ...(kind.modes ? [{ label: `${t('FENDUANWENKONG工作')}：`, value: kind.modes[mode === 0 ? 0 : 1] }] : []),
        { label: kind.listLabels[0], value: shownValue(first, kind, params) + kind.unit },
        { label: kind.listLabels[1], value: shownValue(second, kind, params) + kind.unit },
      ],
    ];
  }
}

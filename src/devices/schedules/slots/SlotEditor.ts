/** Changes one slot of a device's schedule: when it is due, and the two values that the device then takes. */
import { type Place, Screen, watched } from '../../../navigation/Screen';
import { keyboard } from '../../../platform/input/keyboard';
import { withDay, withTime } from '../../../shell/dates';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { daysOfMask, maskOfDays } from '../../../widgets/wheels/week';
import { decimalTextFilter } from '../../kit/entry/typed';
import { DeviceLink } from '../../kit/line/DeviceLink';
import { cut, rawOf, rounded, shifted } from '../../kit/readings/decimals';
import { type KindOf, type Pair, shownValue, type SlotKind } from './kinds';
import { asText, changed, type ScheduleParams, type SlotChanges, type TempReserveSlot, texts, topicsOf } from './slot';

const answerTakes = 10_000;

export interface SlotEditorParams extends ScheduleParams {
  value: TempReserveSlot;
}

/** Which of the two values. */
export type Input = 0 | 1;
export type TimeField = 'zhiXingTime' | 'kaiShiTime' | 'endTime';

const cleaned = (text: string) => decimalTextFilter(text, { decimals: 1, negative: true });
const withOne = ([first, second]: Pair<string>, input: Input, text: string): Pair<string> =>
  input === 0 ? [text, second] : [first, text];
const modeOf = ([start, stop]: Pair<string>) => (Number(start) > Number(stop) ? 1 : 0);
const secondsOf = (date: Date) => Math.floor(date.getTime() / 1000);
const secondOfDay = (date: Date) => (date.getHours() * 60 + date.getMinutes()) * 60 + date.getSeconds();

/** From a time of day today to the next time that the other comes. */
function spanOf(start: Date, end: Date): SlotChanges {
  const today = new Date();
  const tomorrow = new Date(today.getFullYear(), today.getMonth(), today.getDate() + 1, 12);
  const lastDay = secondOfDay(end) > secondOfDay(start) ? today : tomorrow;
  return { start: secondsOf(withDay(start, today)), end: secondsOf(withDay(end, lastDay)) };
}

export class SlotEditor extends Screen<SlotEditorParams> {
  readonly kind: SlotKind;
  readonly state;
  private readonly slot = this.params.value!;
  /** The two values as they were last accepted. */
  private value: Pair<string>;
  /** A phone may tell of the next field's focus before the last one's loss of it. */
  private readonly focused = new Set<Input>();
  /** False from a refused entry to the next Submit, which then sends nothing. */
  private pass = true;
  /** What has gone out and is not confirmed. */
  private sent = '';
  private stopWaiting?: () => void;
  private readonly topics = topicsOf(this.params.macAddress);

  private readonly link: DeviceLink = new DeviceLink(this, {
    connectQjMqtt: () => {
      this.link.publish(this.topics.toDevice, texts.findtempOfEditor());
      this.link.subscribe(this.topics.fromDevice, 0);
    },
    reports: { [this.topics.fromDevice]: { list: ({ alarm }) => this.listed(alarm) } },
  });

  constructor(place: Place<SlotEditorParams>, kindOf: KindOf) {
    super(place);
    const { start, end, mode, first, second, weekMask } = this.slot;
    const now = Date.now();
    this.kind = kindOf(this.params);
    this.value = [shownValue(first, this.kind, this.params), shownValue(second, this.kind, this.params)];
    this.state = watched({
      once: weekMask === 0,
      days: daysOfMask(weekMask),
      /** A once slot and a repeating one keep their times apart; a slot that lasts has the last two in either case. */
      zhiXingTime: new Date(start || now),
      kaiShiTime: new Date(start || now),
      endTime: new Date(end || now),
      picker: undefined as { field: TimeField; mode: 'date' | 'time' } | undefined,
      mode,
      /** What the two fields show. */
      copyValue: this.value,
      waitModalShow: false,
      keyBoardShow: false,
    });
  }

  protected override open(): void {
    this.own(keyboard.onShown(shown => (this.state.keyBoardShow = shown)));
    this.link.open();
  }

  protected override close(): void {
    emit('refFenDuanWenKong');
  }

  changeType(once: boolean): void {
    this.state.once = once;
    if (once) this.state.days = [];
  }

  changeXingQi(day: number): void {
    const { days } = this.state;
    this.state.days = days.includes(day) ? days.filter(other => other !== day) : [...days, day];
  }

  picked(date: Date): void {
    if (!this.state.picker) return;
    const { field, mode } = this.state.picker;
    this.state[field] = (mode === 'date' ? withDay : withTime)(this.state[field], date);
    this.state.picker = undefined;
  }

  entered(input: Input): void {
    this.focused.add(input);
  }

  typed(input: Input, text: string): void {
    this.state.copyValue = withOne(this.state.copyValue, input, this.kind.tidy ? cleaned(text) : text);
  }

  /** Once for each visit: Submit and the field's own loss of the focus both tell of it, in either order. */
  left(input: Input): void {
    if (!this.focused.delete(input)) return;
    const { tidy, decimals, ranges } = this.kind;
    const entry = cut(cleaned(this.state.copyValue[input]), 1);
    const number = tidy ? rounded(entry, decimals) : shifted(entry, 0);
    if (number === undefined) return this.refuse(t('INDEXWENDU01不能为空'));
    const [least, most, refusal] = ranges[input];
    if (Number(number) < least || Number(number) > most) return this.refuse(t(refusal));
    this.value = withOne(this.value, input, number);
    if (!tidy) return;
    this.state.copyValue = withOne(this.state.copyValue, input, number);
    if (this.params.isNewVersion) this.state.mode = modeOf(this.value);
  }

  private refuse(text: string): void {
    this.toast(text);
    this.pass = false;
    this.state.copyValue = this.value;
  }

  /** Submit. */
  blurInput(): void {
    this.state.waitModalShow = true;
    for (const input of this.focused) this.left(input);
    keyboard.dismiss();
    this.orderPauseAnyway(1500, () => this.updateWenKong());
  }

  private updateWenKong(): void {
    if (!this.pass) {
      this.pass = true;
      this.state.waitModalShow = false;
      return;
    }
    const slot = this.edited();
    const hasLeft = this.link.publish(this.topics.toDevice, texts.addtemp(slot));
    this.sent = hasLeft ? asText(slot) : '';
    this.stopWaiting?.();
    this.stopWaiting = this.limit(this.sent ? answerTakes : 0, () => this.gaveUp());
  }

  private edited(): unknown[] {
    const { isNewVersion, isGaoWen } = this.params;
    const [first, second] = this.value.map(text => (isGaoWen ? Number(text) : rawOf(text, 1)));
    return changed(this.slot, {
      ...this.times(),
      mode: isNewVersion ? modeOf(this.value) : this.state.mode,
      first,
      second,
      weekMask: maskOfDays(this.state.days),
      enabled: 1,
    });
  }

  private gaveUp(): void {
    this.sent = '';
    if (this.state.waitModalShow) this.toast(t('SC1000168'));
    this.state.waitModalShow = false;
  }

  private times(): SlotChanges {
    const { once, zhiXingTime, kaiShiTime, endTime } = this.state;
    if (this.kind.lasts) return spanOf(kaiShiTime, endTime);
    return { start: secondsOf(once ? zhiXingTime : withDay(kaiShiTime, new Date())) };
  }

  /** Any phone's question is answered with all slots, and so is a write that the device has refused. */
  private listed(alarm: unknown): void {
    const { sent } = this;
    if (!sent || !Array.isArray(alarm) || !alarm.some(slot => asText(slot) === sent)) return;
    this.stopWaiting?.();
    this.sent = '';
    this.state.waitModalShow = false;
    this.toast(t('SC1000167'));
    // Whoever has taken the cover away may be changing it again.
    this.later(1000, () => !this.focused.size && asText(this.edited()) === sent && this.place.close());
  }
}

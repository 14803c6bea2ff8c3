/** Changes one slot of a device's schedule: when it is due, and the two values that the device then takes. */
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { keyboard } from '../../../platform/input/keyboard';
import { withDay, withTime } from '../../../shell/dates';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { daysFromMask, maskFromDays } from '../../../widgets/wheels/week';
import { decimalTextFilter } from '../../kit/entry/numberText';
import { DeviceLink } from '../../kit/link/DeviceLink';
import { truncateDecimal, toRawNumber, roundDecimal, shiftDecimalPoint } from '../../kit/readings/decimals';
import { type CreateSlotKind, type Pair, formatValue, type SlotKind } from './kinds';
import {
  toComparableText,
  changeSlot,
  type ScheduleParams,
  type SlotChanges,
  type TempReserveSlot,
  messages,
  topicsOf,
} from './slot';

const answerTimeout = 10_000;

export interface SlotEditorParams extends ScheduleParams {
  value: TempReserveSlot;
}

/** Which of the two values. */
export type Input = 0 | 1;
export type TimeField = 'zhiXingTime' | 'kaiShiTime' | 'endTime';

const cleanInput = (text: string) => decimalTextFilter(text, { decimals: 1, negative: true });
const replaceInput = ([first, second]: Pair<string>, input: Input, text: string): Pair<string> =>
  input === 0 ? [text, second] : [first, text];
const modeOf = ([start, stop]: Pair<string>) => (Number(start) > Number(stop) ? 1 : 0);
const secondsOf = (date: Date) => Math.floor(date.getTime() / 1000);
const secondOfDay = (date: Date) => (date.getHours() * 60 + date.getMinutes()) * 60 + date.getSeconds();

/** From a time of day today to the next time that the other comes. */
function startAndEnd(start: Date, end: Date): SlotChanges {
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
  private unconfirmedSlot = '';
  private cancelTimeout?: () => void;
  private readonly topics = topicsOf(this.params.macAddress);

  private readonly link: DeviceLink = new DeviceLink(this, {
    connectQjMqtt: () => {
      this.link.publish(this.topics.toDevice, messages.findtempOfEditor());
      this.link.subscribe(this.topics.fromDevice, 0);
    },
    reportHandlers: { [this.topics.fromDevice]: { list: ({ alarm }) => this.applyList(alarm) } },
  });

  constructor(navigation: ScreenNavigation<SlotEditorParams>, createKind: CreateSlotKind) {
    super(navigation);
    const { start, end, mode, first, second, weekMask } = this.slot;
    const now = Date.now();
    this.kind = createKind(this.params);
    this.value = [formatValue(first, this.kind, this.params), formatValue(second, this.kind, this.params)];
    this.state = observableState({
      once: weekMask === 0,
      days: daysFromMask(weekMask),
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

  protected override onOpen(): void {
    this.addCleanup(keyboard.onVisibilityChange(shown => (this.state.keyBoardShow = shown)));
    this.link.open();
  }

  protected override onClose(): void {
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

  onPicked(date: Date): void {
    if (!this.state.picker) return;
    const { field, mode } = this.state.picker;
    this.state[field] = (mode === 'date' ? withDay : withTime)(this.state[field], date);
    this.state.picker = undefined;
  }

  onInputFocus(input: Input): void {
    this.focused.add(input);
  }

  onInputChange(input: Input, text: string): void {
    this.state.copyValue = replaceInput(
      this.state.copyValue,
      input,
      this.kind.normalizesInput ? cleanInput(text) : text,
    );
  }

  /** Once for each visit: Submit and the field's own loss of the focus both tell of it, in either order. */
  onInputBlur(input: Input): void {
    if (!this.focused.delete(input)) return;
    const { normalizesInput, decimals, ranges } = this.kind;
    const entry = truncateDecimal(cleanInput(this.state.copyValue[input]), 1);
    const number = normalizesInput ? roundDecimal(entry, decimals) : shiftDecimalPoint(entry, 0);
    if (number === undefined) return this.refuse(t('INDEXWENDU01不能为空'));
    const [min, max, message] = ranges[input];
    if (Number(number) < min || Number(number) > max) return this.refuse(t(message));
    this.value = replaceInput(this.value, input, number);
    if (!normalizesInput) return;
    this.state.copyValue = replaceInput(this.state.copyValue, input, number);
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
    for (const input of this.focused) this.onInputBlur(input);
    keyboard.dismiss();
    this.delayCommandEvenIfClosed(1500, () => this.updateWenKong());
  }

  private updateWenKong(): void {
    if (!this.pass) {
      this.pass = true;
      this.state.waitModalShow = false;
      return;
    }
    const slot = this.editedSlot();
    const wasSent = this.link.publish(this.topics.toDevice, messages.addtemp(slot));
    this.unconfirmedSlot = wasSent ? toComparableText(slot) : '';
    this.cancelTimeout?.();
    this.cancelTimeout = this.timeout(this.unconfirmedSlot ? answerTimeout : 0, () => this.onTimeout());
  }

  private editedSlot(): unknown[] {
    const { isNewVersion, isGaoWen } = this.params;
    const [first, second] = this.value.map(text => (isGaoWen ? Number(text) : toRawNumber(text, 1)));
    return changeSlot(this.slot, {
      ...this.times(),
      mode: isNewVersion ? modeOf(this.value) : this.state.mode,
      first,
      second,
      weekMask: maskFromDays(this.state.days),
      enabled: 1,
    });
  }

  private onTimeout(): void {
    this.unconfirmedSlot = '';
    if (this.state.waitModalShow) this.toast(t('SC1000168'));
    this.state.waitModalShow = false;
  }

  private times(): SlotChanges {
    const { once, zhiXingTime, kaiShiTime, endTime } = this.state;
    if (this.kind.hasEnd) return startAndEnd(kaiShiTime, endTime);
    return { start: secondsOf(once ? zhiXingTime : withDay(kaiShiTime, new Date())) };
  }

  /** Any phone's question is answered with all slots, and so is a write that the device has refused. */
  private applyList(alarm: unknown): void {
    const { unconfirmedSlot } = this;
    if (!unconfirmedSlot || !Array.isArray(alarm) || !alarm.some(slot => toComparableText(slot) === unconfirmedSlot))
      return;
    this.cancelTimeout?.();
    this.unconfirmedSlot = '';
    this.state.waitModalShow = false;
    this.toast(t('SC1000167'));
    // Whoever has taken the cover away may be changing it again.
    this.runAfter(
      1000,
      () => !this.focused.size && toComparableText(this.editedSlot()) === unconfirmedSlot && this.navigation.close(),
    );
  }
}

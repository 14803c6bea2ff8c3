/** The editor for a slot of a device's schedule: its time, its weekdays, and its two control values. */
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { keyboard } from '../../../platform/input/keyboard';
import { moveToDay, moveToTime } from '../../../shell/dates';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { daysFromMask, maskFromDays } from '../../../widgets/wheels/week';
import { decimalTextFilter } from '../../kit/entry/numberText';
import { warnIfUnitChanged } from '../../kit/entry/warnIfUnitChanged';
import { BrokerLink } from '../../kit/link/BrokerLink';
import { getStartOfMinute, isDayOver, postponeIfPassed } from '../../kit/schedules/findNextRun';
import { roundDecimal, truncateDecimal, toRawNumber, normalizeDecimal } from '../../kit/readings/decimals';
import { type CreateSlotKind, type Pair, formatSlotValue, type SlotKind } from './slotKinds';
import {
  toComparableText,
  createChangedSlot,
  parseReportedUnit,
  type ScheduleParams,
  type SlotChanges,
  type TempReserveSlot,
  messages,
  getScheduleTopics,
} from './slot';
import { createTimeChanges, findNextStart } from './slotTimes';

/** How long the device may take to confirm a slot, in ms. */
const replyTimeout = 10_000;

export interface SlotEditorParams extends ScheduleParams {
  /** The slot to edit. */
  value: TempReserveSlot;
}

/** Selects one of the two inputs for control values. */
export type InputIndex = 0 | 1;
export type TimeField = 'zhiXingTime' | 'kaiShiTime' | 'endTime';

const cleanInput = (text: string) => decimalTextFilter(text, { decimals: 1, negative: true });
const replaceInputText = ([first, second]: Pair<string>, input: InputIndex, text: string): Pair<string> =>
  input === 0 ? [text, second] : [first, text];
/** Devices with `isNewVersion` heat (0) or cool (1), depending on which of the thresholds is higher. */
const getImpliedMode = ([start, stop]: Pair<string>) => (Number(start) > Number(stop) ? 1 : 0);

export class SlotEditor extends Screen<SlotEditorParams> {
  readonly kind: SlotKind;
  readonly state;
  private readonly listedSlot = this.params.value!;
  /** The minute in which the user has opened the editor. */
  private readonly openedAt = getStartOfMinute();
  /** The symbol of the device's unit. It differs from `kind.unit` if somebody has changed the unit since. */
  private presentUnit: string;
  /** The last valid texts of the two inputs. */
  private value: Pair<string>;
  /**
   * The inputs that have the focus. There can be two for a moment, because a phone may report the focus of the second
   * input before the blur of the first.
   */
  private readonly focusedInputs = new Set<InputIndex>();
  /**
   * The inputs whose last entry was invalid, and why. The next tap on Submit then only shows the reason again, because
   * the user may not have noticed that the old values have returned. It also clears this map.
   */
  private readonly rejectedInputs = new Map<InputIndex, string>();
  /** The slot that was sent but not confirmed yet, as `toComparableText` returns it. Empty if there is none. */
  private unconfirmedSlot = '';
  /** Everything that the user had entered when the slot was last sent, as `getEntry` returns it. */
  private sentEntry = '';
  private cancelTimeout?: () => void;
  private readonly topics = getScheduleTopics(this.params.macAddress);

  private readonly link: BrokerLink = new BrokerLink(this, {
    connectQjMqtt: () => {
      this.link.publish(this.topics.toDevice, messages.findtempFromEditor());
      this.link.subscribe(this.topics.fromDevice, 0);
    },
    reportHandlers: {
      [this.topics.fromDevice]: { list: ({ alarm }) => this.onSlotList(alarm) },
      [`PROWT${this.params.macAddress}`]: report => {
        const unit = parseReportedUnit(report);
        if (unit) this.presentUnit = this.createKind({ ...this.params, unit }).unit;
      },
    },
  });

  constructor(
    navigation: ScreenNavigation<SlotEditorParams>,
    private readonly createKind: CreateSlotKind,
  ) {
    super(navigation);
    const { start, end, mode, first, second, weekMask } = this.listedSlot;
    const now = Date.now();
    this.kind = createKind(this.params);
    this.presentUnit = this.kind.unit;
    this.value = [formatSlotValue(first, this.kind, this.params), formatSlotValue(second, this.kind, this.params)];
    this.state = observableState({
      /** Whether the slot runs only once. */
      once: weekMask === 0,
      days: daysFromMask(weekMask),
      /** The date and time of a slot that runs only once. */
      zhiXingTime: postponeIfPassed(new Date(start || now)),
      /**
       * The time of day of a slot that is repeated. For slots with an end, this is the start, even if they run once.
       */
      kaiShiTime: new Date(start || now),
      endTime: new Date(end || now),
      /** The picker that is open, and the time that it changes. */
      picker: undefined as { field: TimeField; mode: 'date' | 'time' } | undefined,
      mode,
      /** The texts in the two inputs. */
      copyValue: this.value,
      /** Whether the waiting dialog is visible. */
      waitModalShow: false,
      /** Whether the phone's keyboard is visible. */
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

  /**
   * Switches between a slot that runs once and one that is repeated every week. The time of day that the screen shows
   * stays the same.
   */
  changeType(once: boolean): void {
    const { state } = this;
    // Slots with an end use `kaiShiTime` in both cases.
    const usesOtherField = !this.kind.hasEnd && once !== state.once;
    if (usesOtherField) {
      if (once) state.zhiXingTime = moveToTime(state.zhiXingTime, state.kaiShiTime);
      else state.kaiShiTime = moveToTime(state.kaiShiTime, state.zhiXingTime);
    }
    state.once = once;
    if (once) state.days = [];
  }

  /** Selects or deselects a weekday. */
  changeXingQi(day: number): void {
    const { days } = this.state;
    this.state.days = days.includes(day) ? days.filter(other => other !== day) : [...days, day];
  }

  /** The picker stays open if the day is over, so that the user can correct the month or the year. */
  onDateTimePicked(date: Date): void {
    if (!this.state.picker) return;
    const { field, mode } = this.state.picker;
    if (mode === 'date' && isDayOver(date)) return this.toast(t('这一天已经过去'));
    const oldTime = this.state[field];
    this.state[field] = mode === 'date' ? moveToDay(oldTime, date) : moveToTime(oldTime, date);
    this.state.picker = undefined;
  }

  onInputFocus(input: InputIndex): void {
    this.focusedInputs.add(input);
  }

  onInputChange(input: InputIndex, text: string): void {
    const newText = this.kind.normalizesInput ? cleanInput(text) : text;
    this.state.copyValue = replaceInputText(this.state.copyValue, input, newText);
  }

  /**
   * Checks the text of an input that has lost the focus. After a tap on Submit, `blurInput` and the input itself both
   * call this, so the second call does nothing.
   */
  onInputBlur(input: InputIndex): void {
    const hadFocus = this.focusedInputs.delete(input);
    if (!hadFocus) return;
    const { normalizesInput, decimals, ranges } = this.kind;
    const entry = truncateDecimal(cleanInput(this.state.copyValue[input]), 1);
    const numberText = normalizesInput ? roundDecimal(entry, decimals) : normalizeDecimal(entry);
    if (numberText === undefined) return this.rejectInput(input, t('INDEXWENDU01不能为空'));
    const [min, max, message] = ranges[input];
    const isOutOfRange = Number(numberText) < min || Number(numberText) > max;
    if (isOutOfRange) return this.rejectInput(input, t(message));
    this.rejectedInputs.delete(input);
    this.value = replaceInputText(this.value, input, numberText);
    if (!normalizesInput) return;
    this.state.copyValue = replaceInputText(this.state.copyValue, input, numberText);
    if (this.params.isNewVersion) this.state.mode = getImpliedMode(this.value);
  }

  /** Shows why the entry is invalid, and restores the last valid texts. */
  private rejectInput(input: InputIndex, text: string): void {
    this.toast(text);
    this.rejectedInputs.set(input, text);
    this.state.copyValue = this.value;
  }

  /** Runs when the user taps Submit: takes the focus from the inputs, which checks them, and then sends the slot. */
  blurInput(): void {
    this.state.waitModalShow = true;
    for (const input of this.focusedInputs) this.onInputBlur(input);
    keyboard.dismiss();
    this.delayCommandEvenIfClosed(1500, () => this.updateWenKong());
  }

  /**
   * "Update the temperature control": sends the slot, unless an input was rejected and not corrected. If the device's
   * unit has changed, sends nothing and closes the editor. The device has converted the slot, so the user must open it
   * again.
   */
  private updateWenKong(): void {
    const hasUnitChanged = warnIfUnitChanged(this, this.kind.unit, this.presentUnit);
    if (hasUnitChanged) {
      this.state.waitModalShow = false;
      this.runAfter(2500, () => this.navigation.close());
      return;
    }
    const [rejection] = this.rejectedInputs.values();
    if (rejection !== undefined) {
      this.rejectedInputs.clear();
      this.state.waitModalShow = false;
      if (this.isOpen) this.toast(rejection);
      return;
    }
    this.sentEntry = this.getEntry();
    const slot = this.createEditedSlot();
    const wasSent = this.link.publish(this.topics.toDevice, messages.addtemp(slot));
    this.unconfirmedSlot = wasSent ? toComparableText(slot, this.params.isNewVersion) : '';
    this.cancelTimeout?.();
    // If the slot wasn't sent, there can't be a reply.
    const timeout = this.unconfirmedSlot ? replyTimeout : 0;
    this.cancelTimeout = this.startTimeout(timeout, () => this.onReplyTimeout());
  }

  /** Returns everything that the user can change, as a text. */
  private getEntry(): string {
    const { once, days, zhiXingTime, kaiShiTime, endTime, mode } = this.state;
    return JSON.stringify([once, days, zhiXingTime, kaiShiTime, endTime, mode, this.value]);
  }

  /** Creates the array to send to the device. */
  private createEditedSlot(): unknown[] {
    const { isNewVersion, isGaoWen } = this.params;
    const [first, second] = this.value.map(text => (isGaoWen ? Number(text) : toRawNumber(text, 1)));
    return createChangedSlot(this.listedSlot, {
      ...this.createEditedTimes(),
      mode: isNewVersion ? getImpliedMode(this.value) : this.state.mode,
      first,
      second,
      weekMask: maskFromDays(this.state.days),
      enabled: 1,
    });
  }

  private onReplyTimeout(): void {
    this.unconfirmedSlot = '';
    if (this.state.waitModalShow) this.toast(t('SC1000168'));
    this.state.waitModalShow = false;
  }

  /** Returns the times that the user has selected, as the device expects them. */
  private createEditedTimes(): SlotChanges {
    const { once, days, kaiShiTime } = this.state;
    const end = this.kind.hasEnd ? this.state.endTime : undefined;
    // Only for these slots, the user has also selected a date.
    const hasDate = once && !end;
    if (hasDate) return createTimeChanges(this.getShownTime('zhiXingTime'));
    const isRepeated = days.length > 0;
    if (isRepeated) return createTimeChanges(moveToDay(kaiShiTime, new Date()), end);
    // Without weekdays, the slot runs only once.
    return createTimeChanges(findNextStart(kaiShiTime, end, this.listedSlot, this.openedAt), end);
  }

  /**
   * Returns the time that the screen shows in a field. If the date and time of a slot that runs once have passed, it is
   * the next moment with the same time of day.
   */
  getShownTime(field: TimeField): Date {
    const time = this.state[field];
    return field === 'zhiXingTime' ? postponeIfPassed(time) : time;
  }

  /**
   * Runs when the device sends its list of slots. The slot was saved only if the list contains it: the device also
   * sends the list when another phone queries it, and when it rejects a change.
   */
  private onSlotList(alarm: unknown): void {
    const { unconfirmedSlot, sentEntry } = this;
    if (!unconfirmedSlot || !Array.isArray(alarm)) return;
    const isSaved = alarm.some(slot => toComparableText(slot, this.params.isNewVersion) === unconfirmedSlot);
    if (!isSaved) return;
    this.cancelTimeout?.();
    this.unconfirmedSlot = '';
    this.state.waitModalShow = false;
    this.toast(t('SC1000167'));
    // Keep the editor open if the user has closed the waiting dialog and edits the slot again.
    this.runAfter(1000, () => {
      const isEditedAgain = this.focusedInputs.size > 0 || this.getEntry() !== sentEntry;
      if (!isEditedAgain) this.navigation.close();
    });
  }
}

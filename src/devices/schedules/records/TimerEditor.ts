/** The editor for a timer: a command that runs once at a date and time, or every week on the selected weekdays. */
import { observableState } from '../../../navigation/Screen';
import { DateUtils, moveToDay, moveToTime } from '../../../shell/dates';
import { t } from '../../../shell/i18n';
import { isDayOver, postponeIfPassed } from '../../kit/schedules/findNextRun';
import { type RecordType, recordTypes } from '../../kit/schedules/recordCodes';
import { endpoints, type DingShiRecord, noDays, dateOrNow } from './record';
import { RecordEditor } from './RecordEditor';

/** In the format of `DingShiRecord.xingQi`. */
const onlySunday = '10000000';

/** Changes the timer whose fields are in the route parameters. Without them, creates a timer. */
export class TimerEditor extends RecordEditor<DingShiRecord> {
  protected readonly changeEvents = ['refDingShiList', 'refDingShiGeShuList'] as const;
  readonly isNew = !this.businessId;
  readonly state = observableState({
    /** `once` or `weekly` of `recordTypes`. */
    type: this.params.type ?? recordTypes.once,
    /** The time of a weekly timer. Its date has no meaning. */
    kaiShiTime: dateOrNow(this.params.kaiShiTime),
    /** The date and time of a timer that runs once. */
    zhiXingTime: dateOrNow(this.params.zhiXingTime),
    /** The weekdays, in the format of `DingShiRecord.xingQi`. */
    xingQi: this.params.xingQi ?? onlySunday,
    /** The id of the command to run. */
    zhiXingCommandBusinessid: this.params.zhiXingCommandBusinessid ?? '',
    /** The picker that is open. */
    picker: undefined as 'date' | 'time' | undefined,
  });

  get isOnce(): boolean {
    return this.state.type === recordTypes.once;
  }

  /** When a timer that runs once will run: at its date and time, or if they have passed, at the same time of day. */
  get nextRun(): Date {
    return postponeIfPassed(this.state.zhiXingTime);
  }

  /** Switches between a timer that runs once and a weekly one. The screen keeps showing the same time of day. */
  changeType(type: RecordType): void {
    const { state, shownTime } = this;
    Object.assign(state, { type, picker: undefined });
    // The new type uses another field for its time.
    const newField = this.timeField;
    state[newField] = moveToTime(state[newField], shownTime);
  }

  /** Selects or deselects a weekday. */
  changeXingQi(day: number): void {
    const { xingQi } = this.state;
    const newFlag = xingQi[day] === '1' ? '0' : '1';
    this.state.xingQi = xingQi.slice(0, day) + newFlag + xingQi.slice(day + 1);
  }

  private get timeField() {
    return this.isOnce ? 'zhiXingTime' : 'kaiShiTime';
  }

  /** The time that the screen shows. */
  get shownTime(): Date {
    return this.isOnce ? this.nextRun : this.state.kaiShiTime;
  }

  openPicker(): void {
    this.state.picker = this.isOnce ? 'date' : 'time';
  }

  /**
   * Runs when the user has selected the date or the time in a picker. After the date, the picker for the time opens. If
   * the day is over, the picker stays open, so that the user can correct the month or the year.
   */
  onDateTimePicked(date: Date): void {
    const { state, timeField: field } = this;
    const isDate = state.picker === 'date';
    if (isDate && isDayOver(date)) return this.toast(t('这一天已经过去'));
    state[field] = isDate ? moveToDay(state[field], date) : moveToTime(state[field], date);
    state.picker = isDate ? 'time' : undefined;
  }

  /** Saves the timer. */
  async saveDingShi(): Promise<void> {
    const { type, xingQi, zhiXingCommandBusinessid, kaiShiTime, zhiXingTime } = this.state;
    const needsWeekday = type === recordTypes.weekly && xingQi === noDays;
    if (needsWeekday) return this.toast(t('SC10001'));
    if (!this.validateCommand(zhiXingCommandBusinessid)) return;
    await this.saveAndClose(
      { load: endpoints.getTimers, create: endpoints.createTimer, update: endpoints.updateTimer },
      {
        type,
        zhiXingCommandBusinessid,
        xingQi,
        kaiShiTime: DateUtils.formatBjTime(kaiShiTime),
        zhiXingTime: DateUtils.formatBjTime(type === recordTypes.once ? this.nextRun : zhiXingTime),
      },
    );
  }
}

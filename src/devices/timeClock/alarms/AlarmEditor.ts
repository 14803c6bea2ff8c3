/** The editor for an alarm of a time clock. It changes the time and the weekdays. Saving also enables the alarm. */
import { Screen, observableState } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { maskFromDays, weekdays } from '../../../widgets/wheels/week';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { BrokerLink } from '../../kit/link/BrokerLink';
import { type ClockAlarmRecord, getNextRingTime, parseAlarms, toComparableText, sendAlarm } from './alarms';

export interface AlarmEditorParams {
  /** The alarm to edit. */
  value: ClockAlarmRecord;
  macAddress: string;
  /** The weekdays, as `formatDayFlags` returns them. */
  xingQi: string;
}

export class AlarmEditor extends Screen<AlarmEditorParams> {
  readonly mac = this.params.macAddress;
  private readonly alarm = this.params.value!;
  readonly state = observableState({
    isRepeating: this.alarm[2] !== 0,
    /** In Unix seconds. */
    time: this.alarm[1],
    days: weekdays.filter(day => this.params.xingQi?.[day] === '1'),
    /** The initial time of the open time picker. `undefined` if it is closed. */
    pickerDate: undefined as Date | undefined,
  });
  readonly busy = new BusyOverlay(this);
  /**
   * The alarm that the editor has sent last. Replies of the clock contain all alarms, and may be for another phone. So
   * the editor checks whether they contain this alarm.
   */
  private isSubmit?: ClockAlarmRecord;

  readonly link: BrokerLink = new BrokerLink(this, {
    connectQjMqtt: () => this.link.subscribe(`ReturnAlarm${this.mac}`, 0),
    reportHandlers: { [`ReturnAlarm${this.mac}`]: { add: ({ alarm }) => this.onSaveReply(alarm) } },
  });

  protected override onOpen() {
    this.link.open();
  }

  protected override onClose() {
    emit('refNaoZhongLieBiao');
  }

  /**
   * Opens the picker for the alarm's time. The picker changes only the hour and the minute, so it gets today's date and
   * 0 seconds.
   */
  openTimePicker() {
    const pickerDate = DateUtils.formatTimeZoneZero(DateUtils.convertToToday(this.state.time));
    pickerDate.setSeconds(0);
    this.state.pickerDate = pickerDate;
  }

  onTimePicked(instant: Date) {
    this.state.time = Math.floor(instant.getTime() / 1000);
    this.closeTimePicker();
  }

  closeTimePicker() {
    this.state.pickerDate = undefined;
  }

  /** Selects or deselects a weekday. */
  changeXingQi(day: number) {
    const { days } = this.state;
    const isSelected = days.includes(day);
    this.state.days = weekdays.filter(weekday => (weekday === day ? !isSelected : days.includes(weekday)));
  }

  /** Saves the alarm. */
  saveDingShi() {
    const { isRepeating, days, time } = this.state;
    if (isRepeating && !days.length) return this.toast(t('SC10001'));
    const [id] = this.alarm;
    const ringTime = isRepeating ? time : getNextRingTime(time, this.alarm);
    const weekMask = isRepeating ? maskFromDays(days) : 0;
    const enabled = 1;
    const record: ClockAlarmRecord = [id, ringTime, weekMask, enabled];
    sendAlarm(this, record, () => (this.isSubmit = record));
  }

  /**
   * Closes the editor if the clock has stored the alarm. Ignores replies after the timeout, because the user may be
   * editing again.
   */
  private onSaveReply(alarm: unknown) {
    const isWaitingForReply = this.busy.state.kaiGuanZheZhao;
    if (!isWaitingForReply || !this.isSubmit || !Array.isArray(alarm)) return;
    const sentText = toComparableText(this.isSubmit);
    const isStored = parseAlarms(alarm).some(stored => toComparableText(stored) === sentText);
    if (!isStored) return;
    this.busy.hide();
    this.toast(t('TIANJIANAOZHONG修改成功'));
    this.runAfter(1000, () => this.navigation.close());
  }
}

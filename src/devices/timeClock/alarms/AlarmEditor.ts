/** Changes the time and the days of one alarm. Saving also switches it on. */
import { Screen, observableState } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { maskFromDays, weekdays } from '../../../widgets/wheels/week';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { DeviceLink } from '../../kit/link/DeviceLink';
import { type ClockAlarmRecord, nextRingTime, parseAlarms, toComparableText, sendAlarm } from './alarms';

export interface AlarmEditorParams {
  value: ClockAlarmRecord;
  macAddress: string;
  /** The days, as `dayText` writes them. */
  xingQi: string;
}

export class AlarmEditor extends Screen<AlarmEditorParams> {
  readonly mac = this.params.macAddress;
  private readonly alarm = this.params.value!;
  readonly state = observableState({
    isRepeating: this.alarm[2] !== 0,
    /** Each mode has its own time, in Unix seconds: the one for once, and the one that repeats. */
    zhiXingTime: this.alarm[1],
    kaiShiTime: this.alarm[1],
    days: weekdays.filter(day => this.params.xingQi?.[day] === '1'),
    /** What the time dialog opened on, while it shows. */
    pickerDate: undefined as Date | undefined,
  });
  readonly busy = new BusyOverlay(this, { toast: true });
  /** What has gone out and not been answered. Any phone's save is answered with all alarms. */
  private isSubmit?: ClockAlarmRecord;

  readonly link: DeviceLink = new DeviceLink(this, {
    connectQjMqtt: () => this.link.subscribe(`ReturnAlarm${this.mac}`, 0),
    reportHandlers: { [`ReturnAlarm${this.mac}`]: { add: ({ alarm }) => this.onSaveAnswer(alarm) } },
  });

  protected override onOpen() {
    this.link.open();
  }

  protected override onClose() {
    emit('refNaoZhongLieBiao');
  }

  private get timeField() {
    return this.state.isRepeating ? 'kaiShiTime' : 'zhiXingTime';
  }
  get time(): number {
    return this.state[this.timeField];
  }

  /** The dialog keeps the date and the seconds that it is given. */
  pickTime() {
    const pickerDate = DateUtils.formatTimeZoneZero(DateUtils.convertToToday(this.time));
    pickerDate.setSeconds(0);
    this.state.pickerDate = pickerDate;
  }

  onTimePicked(instant?: Date) {
    if (instant) this.state[this.timeField] = Math.floor(instant.getTime() / 1000);
    this.state.pickerDate = undefined;
  }

  changeXingQi(day: number) {
    const { days } = this.state;
    this.state.days = weekdays.filter(one => days.includes(one) !== (one === day));
  }

  saveDingShi() {
    const { isRepeating, days } = this.state;
    if (isRepeating && !days.length) return this.toast(t('SC10001'));
    const [id] = this.alarm;
    const record: ClockAlarmRecord = isRepeating
      ? [id, this.time, maskFromDays(days), 1]
      : [id, nextRingTime(this.time), 0, 1];
    sendAlarm(this, record, () => (this.isSubmit = record));
  }

  /** After "Operation timeout" the fields may hold something else. */
  private onSaveAnswer(alarm: unknown) {
    const sentText = this.busy.state.kaiGuanZheZhao && this.isSubmit && toComparableText(this.isSubmit);
    if (!Array.isArray(alarm) || !parseAlarms(alarm).some(stored => toComparableText(stored) === sentText)) return;
    this.busy.hide();
    this.toast(t('TIANJIANAOZHONG修改成功'));
    this.runAfter(1000, () => this.navigation.close());
  }
}

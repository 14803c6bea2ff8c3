/** Changes the time and the days of one alarm. Saving also switches it on. */
import { Screen, watched } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { maskOfDays, weekdays } from '../../../widgets/wheels/week';
import { Busy } from '../../kit/line/Busy';
import { DeviceLink } from '../../kit/line/DeviceLink';
import { type ClockAlarmRecord, onceAt, readAlarms, slotText, writeAlarm } from './alarms';

export interface AlarmEditorParams {
  value: ClockAlarmRecord;
  macAddress: string;
  /** The days, as `dayText` writes them. */
  xingQi: string;
}

export class AlarmEditor extends Screen<AlarmEditorParams> {
  readonly mac = this.params.macAddress;
  private readonly alarm = this.params.value!;
  readonly state = watched({
    repeats: this.alarm[2] !== 0,
    /** Each mode has its own time, in Unix seconds: the one for once, and the one that repeats. */
    zhiXingTime: this.alarm[1],
    kaiShiTime: this.alarm[1],
    days: weekdays.filter(day => this.params.xingQi?.[day] === '1'),
    /** What the time dialog opened on, while it shows. */
    picking: undefined as Date | undefined,
  });
  readonly busy = new Busy(this, { toast: true });
  /** What has gone out and not been answered. Any phone's save is answered with all alarms. */
  private isSubmit?: ClockAlarmRecord;

  readonly link: DeviceLink = new DeviceLink(this, {
    connectQjMqtt: () => this.link.subscribe(`ReturnAlarm${this.mac}`, 0),
    reports: { [`ReturnAlarm${this.mac}`]: { add: ({ alarm }) => this.added(alarm) } },
  });

  protected override open() {
    this.link.open();
  }

  protected override close() {
    emit('refNaoZhongLieBiao');
  }

  private get timeField() {
    return this.state.repeats ? 'kaiShiTime' : 'zhiXingTime';
  }
  get time(): number {
    return this.state[this.timeField];
  }

  /** The dialog keeps the date and the seconds that it is given. */
  pickTime() {
    const picking = DateUtils.formatTimeZoneZero(DateUtils.convertToToday(this.time));
    picking.setSeconds(0);
    this.state.picking = picking;
  }

  picked(instant?: Date) {
    if (instant) this.state[this.timeField] = Math.floor(instant.getTime() / 1000);
    this.state.picking = undefined;
  }

  changeXingQi(day: number) {
    const { days } = this.state;
    this.state.days = weekdays.filter(one => days.includes(one) !== (one === day));
  }

  saveDingShi() {
    const { repeats, days } = this.state;
    if (repeats && !days.length) return this.toast(t('SC10001'));
    const [id] = this.alarm;
    const record: ClockAlarmRecord = repeats ? [id, this.time, maskOfDays(days), 1] : [id, onceAt(this.time), 0, 1];
    writeAlarm(this, record, () => (this.isSubmit = record));
  }

  /** After "Operation timeout" the fields may hold something else. */
  private added(alarm: unknown) {
    const sent = this.busy.state.kaiGuanZheZhao && this.isSubmit && slotText(this.isSubmit);
    if (!Array.isArray(alarm) || !readAlarms(alarm).some(stored => slotText(stored) === sent)) return;
    this.busy.answered();
    this.toast(t('TIANJIANAOZHONG修改成功'));
    this.later(1000, () => this.place.close());
  }
}

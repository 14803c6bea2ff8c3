/** Adds a timer or changes one: a command at one date and time, or at a time of day on chosen weekdays. */
import { observableState } from '../../../navigation/Screen';
import { DateUtils, withDay, withTime } from '../../../shell/dates';
import { t } from '../../../shell/i18n';
import { endpoints, type DingShiRecord, noDays, dateOrNow } from './record';
import { RecordEditor } from './RecordEditor';

const onlySunday = '10000000';

/** Opened with a record's fields it changes that record. */
export class TimerEditor extends RecordEditor<DingShiRecord> {
  protected readonly changeEvents = ['refDingShiList', 'refDingShiGeShuList'] as const;
  readonly isNew = !this.businessId;
  readonly state = observableState({
    type: this.params.type ?? '0',
    /** A weekly timer runs at its time of day. */
    kaiShiTime: dateOrNow(this.params.kaiShiTime),
    /** A once timer runs then. */
    zhiXingTime: dateOrNow(this.params.zhiXingTime),
    xingQi: this.params.xingQi ?? onlySunday,
    zhiXingCommandBusinessid: this.params.zhiXingCommandBusinessid ?? '',
    picker: undefined as 'date' | 'time' | undefined,
  });

  get isOnce(): boolean {
    return this.state.type === '0';
  }

  changeType(type: '0' | '1'): void {
    this.state.type = type;
    this.state.picker = undefined;
  }

  changeXingQi(day: number): void {
    const { xingQi } = this.state;
    this.state.xingQi = xingQi.slice(0, day) + (xingQi[day] === '1' ? '0' : '1') + xingQi.slice(day + 1);
  }

  pickTime(): void {
    this.state.picker = this.isOnce ? 'date' : 'time';
  }

  /** A date leads on to its time. */
  onPicked(date: Date): void {
    const { state } = this;
    const field = this.isOnce ? 'zhiXingTime' : 'kaiShiTime';
    state[field] = (state.picker === 'date' ? withDay : withTime)(state[field], date);
    state.picker = state.picker === 'date' ? 'time' : undefined;
  }

  async saveDingShi(): Promise<void> {
    const { type, xingQi, zhiXingCommandBusinessid, kaiShiTime, zhiXingTime } = this.state;
    if (type === '1' && xingQi === noDays) return this.toast(t('SC10001'));
    if (!this.checkCommand(zhiXingCommandBusinessid)) return;
    await this.saveAndClose(endpoints.getTimers, this.businessId ? endpoints.updateTimer : endpoints.createTimer, {
      type,
      zhiXingCommandBusinessid,
      xingQi,
      kaiShiTime: DateUtils.formatBjTime(kaiShiTime),
      zhiXingTime: DateUtils.formatBjTime(zhiXingTime),
    });
  }
}

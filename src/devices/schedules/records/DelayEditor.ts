/** Adds a delay or changes one: a command that runs once, so long after the moment at which it was set. */
import { observableState } from '../../../navigation/Screen';
import { clamp } from '../../../shell/clamp';
import { DateUtils } from '../../../shell/dates';
import { endpoints, type DingShiRecord } from './record';
import { RecordEditor } from './RecordEditor';

export interface Duration {
  day: number;
  hour: number;
  minute: number;
}

export const maxDuration: Duration = { day: 365, hour: 23, minute: 59 };

/** Days go by the calendar; hours and minutes are time that passes, also while the clocks change. */
function jiSuanKaiShiShiJian({ day, hour, minute }: Duration) {
  const kaiShiTime = new Date();
  const sameTimeOfDay = new Date(kaiShiTime);
  // Even no days would move an instant out of the hour that comes twice.
  if (day) sameTimeOfDay.setDate(sameTimeOfDay.getDate() + day);
  return { kaiShiTime, zhiXingTime: new Date(sameTimeOfDay.getTime() + (hour * 60 + minute) * 60_000) };
}

const parseClamped = (text: string | undefined, max: number) => clamp(Number.parseInt(text ?? '', 10) || 0, 0, max);

/** Opened with a record's fields it changes that record. */
export class DelayEditor extends RecordEditor<DingShiRecord> {
  protected readonly changeEvents = ['refYanShiShiList', 'refYanShiGeShuList'] as const;
  private readonly stored: Duration = {
    day: parseClamped(this.params.yanShiTian, maxDuration.day),
    hour: parseClamped(this.params.yanShiXiaoShi, maxDuration.hour),
    minute: parseClamped(this.params.yanShiFenZhong, maxDuration.minute),
  };
  readonly state = observableState({
    duration: this.stored,
    // A new delay that nobody touches must not be over before the back end has it.
    ...jiSuanKaiShiShiJian(this.businessId ? this.stored : { day: 0, hour: 0, minute: 1 }),
    zhiXingCommandBusinessid: this.params.zhiXingCommandBusinessid ?? '',
  });

  /** The delay counts from now on, not from Save. */
  readonly onWheelChange = (wheel: keyof Duration, number: number): void => {
    const duration = { ...this.state.duration, [wheel]: number };
    Object.assign(this.state, { duration }, jiSuanKaiShiShiJian(duration));
  };

  async saveDingShi(): Promise<void> {
    const { duration, zhiXingCommandBusinessid, kaiShiTime, zhiXingTime } = this.state;
    if (!this.checkCommand(zhiXingCommandBusinessid)) return;
    const values = { type: '2', zhiXingCommandBusinessid };
    await this.saveAndClose(
      endpoints.getDelays,
      this.businessId ? endpoints.updateDelay : endpoints.createDelay,
      values,
      {
        yanShiTian: String(duration.day),
        yanShiXiaoShi: String(duration.hour),
        yanShiFenZhong: String(duration.minute),
        kaiShiTime: DateUtils.formatBjTime(kaiShiTime),
        zhiXingTime: DateUtils.formatBjTime(zhiXingTime),
      },
    );
  }
}

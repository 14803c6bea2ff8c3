/** The editor for a delay: a command that runs once, a number of days, hours and minutes from now. */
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

/** The highest number on each of the three wheels. */
export const maxDuration: Duration = { day: 365, hour: 23, minute: 59 };

/**
 * "Calculate the start time": returns the present time, and the time when the command runs. Adding days keeps the time
 * of day, even if summer time begins or ends meanwhile. Hours and minutes are always exact.
 */
function jiSuanKaiShiShiJian({ day, hour, minute }: Duration) {
  const kaiShiTime = new Date();
  const sameTimeOfDay = new Date(kaiShiTime);
  // When summer time ends, an hour occurs twice, and `setDate` moves a time in the second of these hours to the first.
  if (day) sameTimeOfDay.setDate(sameTimeOfDay.getDate() + day);
  return { kaiShiTime, zhiXingTime: new Date(sameTimeOfDay.getTime() + (hour * 60 + minute) * 60_000) };
}

const parseDurationPart = (text: string | undefined, max: number) =>
  clamp(Number.parseInt(text ?? '', 10) || 0, 0, max);

/** Changes the delay whose fields are in the route parameters. Without them, creates a delay. */
export class DelayEditor extends RecordEditor<DingShiRecord> {
  protected readonly changeEvents = ['refYanShiShiList', 'refYanShiGeShuList'] as const;
  private readonly storedDuration: Duration = {
    day: parseDurationPart(this.params.yanShiTian, maxDuration.day),
    hour: parseDurationPart(this.params.yanShiXiaoShi, maxDuration.hour),
    minute: parseDurationPart(this.params.yanShiFenZhong, maxDuration.minute),
  };
  readonly state = observableState({
    duration: this.storedDuration,
    // Until the user moves a wheel, a new delay shows 0 minutes but lasts one minute. Otherwise it would be over before
    // the back end receives it.
    ...jiSuanKaiShiShiJian(this.businessId ? this.storedDuration : { day: 0, hour: 0, minute: 1 }),
    /** The id of the command to run. */
    zhiXingCommandBusinessid: this.params.zhiXingCommandBusinessid ?? '',
  });

  /** The delay starts now, not when the user saves it. */
  readonly onWheelChange = (wheel: keyof Duration, value: number): void => {
    const duration = { ...this.state.duration, [wheel]: value };
    Object.assign(this.state, { duration }, jiSuanKaiShiShiJian(duration));
  };

  /** Saves the delay. */
  async saveDingShi(): Promise<void> {
    const { duration, zhiXingCommandBusinessid, kaiShiTime, zhiXingTime } = this.state;
    if (!this.validateCommand(zhiXingCommandBusinessid)) return;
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

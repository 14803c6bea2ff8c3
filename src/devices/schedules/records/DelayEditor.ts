/** Adds a delay or changes one: a command that runs once, so long after the moment at which it was set. */
import { watched } from '../../../navigation/Screen';
import { clamp } from '../../../shell/clamp';
import { DateUtils } from '../../../shell/dates';
import { calls, type DingShiRecord } from './record';
import { RecordEditor } from './RecordEditor';

export interface Duration {
  day: number;
  hour: number;
  minute: number;
}

export const longest: Duration = { day: 365, hour: 23, minute: 59 };

/** Days go by the calendar; hours and minutes are time that passes, also while the clocks change. */
function jiSuanKaiShiShiJian({ day, hour, minute }: Duration) {
  const kaiShiTime = new Date();
  const sameTimeOfDay = new Date(kaiShiTime);
  // Even no days would move an instant out of the hour that comes twice.
  if (day) sameTimeOfDay.setDate(sameTimeOfDay.getDate() + day);
  return { kaiShiTime, zhiXingTime: new Date(sameTimeOfDay.getTime() + (hour * 60 + minute) * 60_000) };
}

const wholeOf = (text: string | undefined, most: number) => clamp(Number.parseInt(text ?? '', 10) || 0, 0, most);

/** Opened with a record's fields it changes that record. */
export class DelayEditor extends RecordEditor<DingShiRecord> {
  protected readonly changed = ['refYanShiShiList', 'refYanShiGeShuList'] as const;
  private readonly stored: Duration = {
    day: wholeOf(this.params.yanShiTian, longest.day),
    hour: wholeOf(this.params.yanShiXiaoShi, longest.hour),
    minute: wholeOf(this.params.yanShiFenZhong, longest.minute),
  };
  readonly state = watched({
    duration: this.stored,
    // A new delay that nobody touches must not be over before the back end has it.
    ...jiSuanKaiShiShiJian(this.businessId ? this.stored : { day: 0, hour: 0, minute: 1 }),
    zhiXingCommandBusinessid: this.params.zhiXingCommandBusinessid ?? '',
  });

  /** The delay counts from now on, not from Save. */
  readonly turned = (wheel: keyof Duration, number: number): void => {
    const duration = { ...this.state.duration, [wheel]: number };
    Object.assign(this.state, { duration }, jiSuanKaiShiShiJian(duration));
  };

  async saveDingShi(): Promise<void> {
    const { duration, zhiXingCommandBusinessid, kaiShiTime, zhiXingTime } = this.state;
    if (!this.canDoWithout(zhiXingCommandBusinessid)) return;
    const own = { type: '2', zhiXingCommandBusinessid };
    await this.saveAndLeave(calls.getDelays, this.businessId ? calls.updateDelay : calls.createDelay, own, {
      yanShiTian: String(duration.day),
      yanShiXiaoShi: String(duration.hour),
      yanShiFenZhong: String(duration.minute),
      kaiShiTime: DateUtils.formatBjTime(kaiShiTime),
      zhiXingTime: DateUtils.formatBjTime(zhiXingTime),
    });
  }
}

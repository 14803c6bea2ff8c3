/** The one loop of a device or channel: a start command, perhaps a follow-up command, over and over. */
import { watched } from '../../../navigation/Screen';
import { DateUtils, withDay, withTime } from '../../../shell/dates';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { changeLoop } from '../../kit/schedules/Schedules';
import { decodeLoop, encodeLoop, type LoopSpans, minutesOf, noSpan, type Span } from './loop';
import { calls, readRecord, readRecords, timeOrNow } from './record';
import { RecordEditor } from './RecordEditor';

export class LoopEditor extends RecordEditor<{ xunHuanInfo: unknown }> {
  protected readonly changed = ['refSheBeiXunHuan'] as const;
  private readonly stored = readRecord(this.params.xunHuanInfo);
  private readonly spans = decodeLoop(this.stored?.zhouQiShiChang, this.stored?.suiHouShiJian);
  readonly state = watched({
    kaiShiTime: timeOrNow(this.stored?.kaiShiTime),
    ...this.spans,
    /** There is a follow-up step. */
    zhouQiSuiHou: minutesOf(this.spans.suiHou) > 0,
    kaiShiZhiXingCommandid: this.stored?.kaiShiZhiXingCommandid ?? '',
    suiHouZhiXingCommandid: this.stored?.suiHouZhiXingCommandid ?? '',
    /** "1" is disabled. */
    status: this.stored?.state || '0',
    picker: undefined as 'date' | 'time' | undefined,
    /** The number whose list is open. */
    choosing: undefined as [span: keyof LoopSpans, part: keyof Span] | undefined,
    deleteXunHuanVisable: false,
  });

  protected override close(): void {
    emit('refSheBeiXunHuan');
  }

  /** A date leads on to its time. */
  picked(date: Date): void {
    const { state } = this;
    state.kaiShiTime = (state.picker === 'date' ? withDay : withTime)(state.kaiShiTime, date);
    state.picker = state.picker === 'date' ? 'time' : undefined;
  }

  chose(number: number): void {
    if (!this.state.choosing) return;
    const [span, part] = this.state.choosing;
    this.state[span] = { ...this.state[span], [part]: number };
    this.state.choosing = undefined;
  }

  switchSuiHou(on: boolean): void {
    Object.assign(this.state, { suiHou: noSpan, suiHouZhiXingCommandid: '', zhouQiSuiHou: on });
  }

  async saveXunHuan(): Promise<void> {
    const { state } = this;
    if (state.zhouQiSuiHou && !minutesOf(state.suiHou)) return this.toast(t('SC100041'));
    if (!minutesOf(state.zhouQi)) return this.toast(t('SC100042'));
    if (!this.canDoWithout(state.kaiShiZhiXingCommandid)) return;
    await this.change(businessId =>
      this.send(businessId ? calls.updateLoop : calls.createLoop, {
        type: '3',
        kaiShiZhiXingCommandid: state.kaiShiZhiXingCommandid,
        suiHouZhiXingCommandid: state.suiHouZhiXingCommandid,
        kaiShiTime: DateUtils.formatBjTime(state.kaiShiTime),
        ...encodeLoop(state),
        state: state.status,
        businessId,
      }),
    );
  }

  async deleteXunHuan(): Promise<void> {
    this.state.deleteXunHuanVisable = false;
    await this.change(async businessId => {
      if (!businessId) return this.toast(t('SC100044'));
      if (!(await this.send(calls.deleteDingShi, { businessId }))) return;
      emit('refSheBeiXunHuan');
      this.place.close();
    });
  }

  /** Gives the loop's id as it is now: a save's answer may be lost, and a second loop would switch the device unseen. */
  private change(act: (businessId: string) => Promise<unknown>): Promise<void> {
    return this.order(() =>
      changeLoop(this.userDeviceBusinessId, async () => {
        const answer = await this.request(calls.getDelays, { type: '3' });
        if (answer?.success) await act(readRecords(answer.result)[0]?.businessId ?? '');
        else this.toast(answer?.errorMsg?.[0]);
      }),
    );
  }
}

/** The one loop of a device or channel: a start command, perhaps a follow-up command, over and over. */
import { watched } from '../../../navigation/Screen';
import { DateUtils, withDay, withTime } from '../../../shell/dates';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { holdLoopReads } from '../../kit/schedules/Schedules';
import { decodeLoop, encodeLoop, type LoopSpans, minutesOf, noSpan, type Span } from './loop';
import { calls, readRecord, timeOrNow } from './record';
import { RecordEditor } from './RecordEditor';

export class LoopEditor extends RecordEditor<{ xunHuanInfo: unknown }> {
  protected readonly changed = 'refSheBeiXunHuan';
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
  /** Empty while the back end has no such loop. */
  private businessId = this.stored?.businessId ?? '';
  /** A second loop would switch the device unseen: only a channel's first is ever shown. */
  private creating = false;
  private leaving = false;

  protected override open(): void {
    super.open();
    // The loop tile beneath can be tapped while this screen still slides away.
    this.whenCovered(() => this.leave());
    this.whenInFrontAgain(() => (this.leaving = false));
  }

  protected override close(): void {
    this.leave();
  }

  private leave(): void {
    if (!this.leaving) emit(this.changed);
    this.leaving = true;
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
    const { state, businessId } = this;
    if (this.creating) return;
    if (state.zhouQiSuiHou && !minutesOf(state.suiHou)) return this.toast(t('SC100041'));
    if (!minutesOf(state.zhouQi)) return this.toast(t('SC100042'));
    if (!this.canDoWithout(state.kaiShiZhiXingCommandid)) return;
    const values = {
      type: '3',
      kaiShiZhiXingCommandid: state.kaiShiZhiXingCommandid,
      suiHouZhiXingCommandid: state.suiHouZhiXingCommandid,
      kaiShiTime: DateUtils.formatBjTime(state.kaiShiTime),
      ...encodeLoop(state),
      state: state.status,
      businessId,
    };
    this.creating = !businessId;
    const saving = this.send(businessId ? calls.updateLoop : calls.createLoop, values);
    holdLoopReads(this.userDeviceBusinessId, saving);
    const answer = await saving;
    this.creating = false;
    if (!answer) return;
    if (!businessId) this.businessId = readRecord(answer.result)?.businessId ?? '';
    if (this.leaving) emit(this.changed);
  }

  async deleteXunHuan(): Promise<void> {
    const { businessId } = this;
    this.state.deleteXunHuanVisable = false;
    if (!businessId) return this.toast(t('SC100044'));
    await this.sendAndLeave(calls.deleteDingShi, { businessId });
  }
}

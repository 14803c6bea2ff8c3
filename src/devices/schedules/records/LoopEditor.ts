/** The one loop of a device or channel: a start command, perhaps a follow-up command, over and over. */
import { observableState } from '../../../navigation/Screen';
import { DateUtils, withDay, withTime } from '../../../shell/dates';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { queueLoopChange } from '../../kit/schedules/Schedules';
import { decodeLoop, encodeLoop, type LoopSpans, totalMinutes, emptySpan, type Span } from './loop';
import { endpoints, parseDingShiRecord, parseDingShiRecords, dateOrNow } from './record';
import { RecordEditor } from './RecordEditor';

export class LoopEditor extends RecordEditor<{ xunHuanInfo: unknown }> {
  protected readonly changeEvents = ['refSheBeiXunHuan'] as const;
  private readonly stored = parseDingShiRecord(this.params.xunHuanInfo);
  private readonly spans = decodeLoop(this.stored?.zhouQiShiChang, this.stored?.suiHouShiJian);
  readonly state = observableState({
    kaiShiTime: dateOrNow(this.stored?.kaiShiTime),
    ...this.spans,
    /** There is a follow-up step. */
    zhouQiSuiHou: totalMinutes(this.spans.suiHou) > 0,
    kaiShiZhiXingCommandid: this.stored?.kaiShiZhiXingCommandid ?? '',
    suiHouZhiXingCommandid: this.stored?.suiHouZhiXingCommandid ?? '',
    /** "1" is disabled. */
    status: this.stored?.state || '0',
    picker: undefined as 'date' | 'time' | undefined,
    /** The number whose list is open. */
    openChoice: undefined as [span: keyof LoopSpans, part: keyof Span] | undefined,
    deleteXunHuanVisable: false,
  });

  protected override onClose(): void {
    emit('refSheBeiXunHuan');
  }

  /** A date leads on to its time. */
  onPicked(date: Date): void {
    const { state } = this;
    state.kaiShiTime = (state.picker === 'date' ? withDay : withTime)(state.kaiShiTime, date);
    state.picker = state.picker === 'date' ? 'time' : undefined;
  }

  onNumberChosen(number: number): void {
    if (!this.state.openChoice) return;
    const [span, part] = this.state.openChoice;
    this.state[span] = { ...this.state[span], [part]: number };
    this.state.openChoice = undefined;
  }

  switchSuiHou(on: boolean): void {
    Object.assign(this.state, { suiHou: emptySpan, suiHouZhiXingCommandid: '', zhouQiSuiHou: on });
  }

  async saveXunHuan(): Promise<void> {
    const { state } = this;
    if (state.zhouQiSuiHou && !totalMinutes(state.suiHou)) return this.toast(t('SC100041'));
    if (!totalMinutes(state.zhouQi)) return this.toast(t('SC100042'));
    if (!this.checkCommand(state.kaiShiZhiXingCommandid)) return;
    await this.changeCurrentLoop(businessId =>
      this.send(businessId ? endpoints.updateLoop : endpoints.createLoop, {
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
    await this.changeCurrentLoop(async businessId => {
      if (!businessId) return this.toast(t('SC100044'));
      if (!(await this.send(endpoints.deleteDingShi, { businessId }))) return;
      emit('refSheBeiXunHuan');
      this.navigation.close();
    });
  }

  /** Gives the loop's id as it is now: a save's answer may be lost, and a second loop would switch the device unseen. */
  private changeCurrentLoop(change: (businessId: string) => Promise<unknown>): Promise<void> {
    return this.runWithOverlay(() =>
      queueLoopChange(this.userDeviceBusinessId, async () => {
        const answer = await this.request(endpoints.getDelays, { type: '3' });
        if (answer?.success) await change(parseDingShiRecords(answer.result)[0]?.businessId ?? '');
        else this.toast(answer?.errorMsg?.[0]);
      }),
    );
  }
}

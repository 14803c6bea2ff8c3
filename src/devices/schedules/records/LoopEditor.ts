/**
 * The editor for a loop, which repeats a start command and, if the user wants, a follow-up command. A device or channel
 * has only one loop.
 */
import { observableState } from '../../../navigation/Screen';
import { DateUtils, withDateOf, withTimeOf } from '../../../shell/dates';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { queueLoopChange } from '../../kit/schedules/Schedules';
import { parseLoopTimes, formatLoopTimes, type LoopTimes, totalMinutes, zeroTimeSpan, type TimeSpan } from './loop';
import { endpoints, parseDingShiRecord, parseDingShiRecords, dateOrNow } from './record';
import { RecordEditor } from './RecordEditor';

export class LoopEditor extends RecordEditor<{ xunHuanInfo: unknown }> {
  protected readonly changeEvents = ['refSheBeiXunHuan'] as const;
  private readonly storedLoop = parseDingShiRecord(this.params.xunHuanInfo);
  private readonly storedTimes = parseLoopTimes(this.storedLoop?.zhouQiShiChang, this.storedLoop?.suiHouShiJian);
  readonly state = observableState({
    /** When the loop starts. */
    kaiShiTime: dateOrNow(this.storedLoop?.kaiShiTime),
    ...this.storedTimes,
    /** Whether there is a follow-up command. */
    zhouQiSuiHou: totalMinutes(this.storedTimes.suiHou) > 0,
    /** The id of the start command. */
    kaiShiZhiXingCommandid: this.storedLoop?.kaiShiZhiXingCommandid ?? '',
    /** The id of the follow-up command. */
    suiHouZhiXingCommandid: this.storedLoop?.suiHouZhiXingCommandid ?? '',
    /** "0": enabled. "1": disabled. */
    status: this.storedLoop?.state || '0',
    /** The picker that is open. */
    picker: undefined as 'date' | 'time' | undefined,
    /** The number that the user is choosing from a list. */
    editedNumber: undefined as [step: keyof LoopTimes, part: keyof TimeSpan] | undefined,
    /** Whether the dialog to delete the loop is visible. */
    deleteXunHuanVisable: false,
  });

  protected override onClose(): void {
    emit('refSheBeiXunHuan');
  }

  /** After the date, the picker for the time opens. */
  onDateTimePicked(date: Date): void {
    const { state } = this;
    const isDate = state.picker === 'date';
    state.kaiShiTime = isDate ? withDateOf(state.kaiShiTime, date) : withTimeOf(state.kaiShiTime, date);
    state.picker = isDate ? 'time' : undefined;
  }

  onNumberChosen(number: number): void {
    if (!this.state.editedNumber) return;
    const [step, part] = this.state.editedNumber;
    this.state[step] = { ...this.state[step], [part]: number };
    this.state.editedNumber = undefined;
  }

  setFollowUpEnabled(on: boolean): void {
    Object.assign(this.state, { suiHou: zeroTimeSpan, suiHouZhiXingCommandid: '', zhouQiSuiHou: on });
  }

  /** Saves the loop. */
  async saveXunHuan(): Promise<void> {
    const { state } = this;
    if (state.zhouQiSuiHou && !totalMinutes(state.suiHou)) return this.toast(t('SC100041'));
    if (!totalMinutes(state.zhouQi)) return this.toast(t('SC100042'));
    if (!this.validateCommand(state.kaiShiZhiXingCommandid)) return;
    if (state.zhouQiSuiHou && !this.validateCommand(state.suiHouZhiXingCommandid)) return;
    await this.changeStoredLoop(businessId =>
      this.sendChange(businessId ? endpoints.updateLoop : endpoints.createLoop, {
        type: '3',
        kaiShiZhiXingCommandid: state.kaiShiZhiXingCommandid,
        suiHouZhiXingCommandid: state.suiHouZhiXingCommandid,
        kaiShiTime: DateUtils.formatBjTime(state.kaiShiTime),
        ...formatLoopTimes(state),
        state: state.status,
        businessId,
      }),
    );
  }

  /** Deletes the loop. */
  async deleteXunHuan(): Promise<void> {
    this.state.deleteXunHuanVisable = false;
    await this.changeStoredLoop(async businessId => {
      if (!businessId) return this.toast(t('SC100044'));
      if (!(await this.sendChange(endpoints.deleteDingShi, { businessId }))) return;
      emit('refSheBeiXunHuan');
      this.navigation.close();
    });
  }

  /**
   * Loads the id of the stored loop, and passes it to `change`. The id is empty if there is no loop. The editor can't
   * rely on the id that it knows: if the response to a save was lost, it would create a second loop, which the user
   * couldn't see or delete.
   */
  private changeStoredLoop(change: (businessId: string) => Promise<unknown>): Promise<void> {
    return this.runWithOverlay(() =>
      queueLoopChange(this.userDeviceBusinessId, async () => {
        const answer = await this.requestEvenIfClosed(endpoints.getDelays, { type: '3' });
        if (answer?.success) await change(parseDingShiRecords(answer.result)[0]?.businessId ?? '');
        else this.toast(answer?.errorMsg?.[0]);
      }),
    );
  }
}

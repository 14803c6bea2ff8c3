/**
 * The editor for a loop, which repeats a start command and, if the user wants, a follow-up command. A device or channel
 * has only one loop.
 */
import { observableState } from '../../../navigation/Screen';
import { DateUtils, moveToDay, moveToTime } from '../../../shell/dates';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { isDayOver } from '../../kit/schedules/findNextRun';
import { type RecordState, recordStates, recordTypes } from '../../kit/schedules/recordCodes';
import { queueLoopChange } from '../../kit/schedules/Schedules';
import { parseLoopTimes, formatLoopTimes, type LoopTimes, totalMinutes, zeroTimeSpan, type TimeSpan } from './loop';
import {
  endpoints,
  type DingShiRecord,
  parseDingShiRecord,
  parseDingShiRecords,
  dateOrNow,
  showLoadFailure,
} from './record';
import { RecordEditor } from './RecordEditor';

export class LoopEditor extends RecordEditor<{ xunHuanInfo: unknown }> {
  protected readonly changeEvents = ['refSheBeiXunHuan'] as const;
  private readonly storedLoop = parseDingShiRecord(this.params.xunHuanInfo);
  private readonly storedTimes = parseLoopTimes(this.storedLoop?.zhouQiShiChang, this.storedLoop?.suiHouShiJian);
  private readonly initialStart = dateOrNow(this.storedLoop?.kaiShiTime);
  /** The state that the user has chosen with the switch. `undefined` if they haven't, or once it is stored. */
  private chosenStatus?: RecordState;
  readonly state = observableState({
    /** When the loop starts. */
    kaiShiTime: this.initialStart,
    ...this.storedTimes,
    /** Whether there is a follow-up command. */
    zhouQiSuiHou: totalMinutes(this.storedTimes.suiHou) > 0,
    /** The id of the start command. */
    kaiShiZhiXingCommandid: this.storedLoop?.kaiShiZhiXingCommandid ?? '',
    /** The id of the follow-up command. */
    suiHouZhiXingCommandid: this.storedLoop?.suiHouZhiXingCommandid ?? '',
    /** A code from `recordStates`. */
    status: this.storedLoop?.state || recordStates.enabled,
    /** The picker that is open. */
    picker: undefined as 'date' | 'time' | undefined,
    /** The number that the user is choosing from a list. */
    editedNumber: undefined as { span: keyof LoopTimes; part: keyof TimeSpan } | undefined,
    /** Whether the dialog to delete the loop is visible. */
    deleteXunHuanVisable: false,
  });

  protected override onClose(): void {
    emit('refSheBeiXunHuan');
  }

  /**
   * Runs when the user has selected the date or the time in a picker. After the date, the picker for the time opens. If
   * the day is over, the picker stays open, so that the user can correct the month or the year. A running loop may keep
   * the day on which it has started.
   */
  onDateTimePicked(date: Date): void {
    const { state } = this;
    const isDate = state.picker === 'date';
    const isInitialDay = date.toDateString() === this.initialStart.toDateString();
    const isInvalidDay = isDate && isDayOver(date) && !isInitialDay;
    if (isInvalidDay) return this.toast(t('这一天已经过去'));
    state.kaiShiTime = isDate ? moveToDay(state.kaiShiTime, date) : moveToTime(state.kaiShiTime, date);
    state.picker = isDate ? 'time' : undefined;
  }

  onNumberChosen(number: number): void {
    if (!this.state.editedNumber) return;
    const { span, part } = this.state.editedNumber;
    this.state[span] = { ...this.state[span], [part]: number };
    this.state.editedNumber = undefined;
  }

  setFollowUpEnabled(on: boolean): void {
    Object.assign(this.state, { suiHou: zeroTimeSpan, suiHouZhiXingCommandid: '', zhouQiSuiHou: on });
  }

  setEnabled(on: boolean): void {
    this.chosenStatus = on ? recordStates.enabled : recordStates.disabled;
    this.state.status = this.chosenStatus;
  }

  /**
   * Saves the loop. If another phone has switched the loop on or off meanwhile, it stays so, unless the user has
   * touched the switch.
   */
  async saveXunHuan(): Promise<void> {
    const { state } = this;
    if (state.zhouQiSuiHou && !totalMinutes(state.suiHou)) return this.toast(t('SC100041'));
    if (!totalMinutes(state.zhouQi)) return this.toast(t('SC100042'));
    if (!this.validateCommand(state.kaiShiZhiXingCommandid)) return;
    if (state.zhouQiSuiHou) {
      const isFollowUpValid = this.validateCommand(state.suiHouZhiXingCommandid);
      if (!isFollowUpValid) return;
    }
    await this.changeStoredLoop(async storedLoop => {
      const { chosenStatus } = this;
      const presentStatus = storedLoop?.state || state.status;
      const status = chosenStatus ?? presentStatus;
      const answer = await this.sendChange(storedLoop ? endpoints.updateLoop : endpoints.createLoop, {
        type: recordTypes.loop,
        kaiShiZhiXingCommandid: state.kaiShiZhiXingCommandid,
        suiHouZhiXingCommandid: state.suiHouZhiXingCommandid,
        kaiShiTime: DateUtils.formatBjTime(state.kaiShiTime),
        ...formatLoopTimes(state),
        state: status,
        businessId: storedLoop?.businessId ?? '',
      });
      // If the user has touched the switch again meanwhile, the next save sends its new position.
      const hasTouchedSwitchAgain = this.chosenStatus !== chosenStatus;
      if (!answer || hasTouchedSwitchAgain) return;
      this.chosenStatus = undefined;
      state.status = status;
    });
  }

  /** Deletes the loop. */
  async deleteXunHuan(): Promise<void> {
    this.state.deleteXunHuanVisable = false;
    await this.changeStoredLoop(async storedLoop => {
      if (!storedLoop) return this.toast(t('SC100044'));
      if (!(await this.sendChange(endpoints.deleteDingShi, { businessId: storedLoop.businessId }))) return;
      emit('refSheBeiXunHuan');
      this.navigation.close();
    });
  }

  /**
   * Loads the stored loop, and passes it to `change`. It is `undefined` if there is no loop. The editor can't rely on
   * the loop that it knows: if the response to a save was lost, it would create a second loop, which the user couldn't
   * see or delete.
   */
  private changeStoredLoop(change: (storedLoop: DingShiRecord | undefined) => Promise<unknown>): Promise<void> {
    return this.runWithOverlay(() =>
      queueLoopChange(this.userDeviceBusinessId, async () => {
        const answer = await this.requestEvenIfClosed(endpoints.getDelays, { type: recordTypes.loop });
        if (answer?.success) await change(parseDingShiRecords(answer.result)[0]);
        else showLoadFailure(this, endpoints.getDelays, answer);
      }),
    );
  }
}

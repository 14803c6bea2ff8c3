/** The time range of a log, and the pickers that change it. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { moveToDay, moveToTime } from '../../../shell/dates';
import { t } from '../../../shell/i18n';

export type RangeEdge = 'startTime' | 'endTime';

export class LogRange {
  readonly state = observableState({
    startTime: new Date(new Date().setHours(0, 0, 0, 0)),
    /** Until the user chooses the end, this is the time of the last query. */
    endTime: new Date(),
    /** The open picker, and what the user selects in it: first the date, then the time. */
    picker: undefined as { edge: RangeEdge; step: 'date' | 'time' } | undefined,
  });

  /** Whether the user has chosen the end of the range. */
  private isEndChosen = false;

  constructor(private readonly screen: Screen) {}

  get unixSeconds(): { from: number; to: number } {
    const { startTime, endTime } = this.state;
    return { from: Math.floor(startTime.getTime() / 1000), to: Math.floor(endTime.getTime() / 1000) };
  }

  /** Call this before each query. Unless the user has chosen the end, it is now. */
  updateEnd(): void {
    if (!this.isEndChosen) this.state.endTime = new Date();
  }

  openPicker(edge: RangeEdge): void {
    this.state.picker = { edge, step: 'date' };
  }

  closePicker(): void {
    this.state.picker = undefined;
  }

  /**
   * Runs when the user has selected a date or a time. If the range would end before its start, shows a toast and
   * changes nothing. After the date, the picker for the time opens in any case.
   */
  onDateTimePicked(picked: Date): void {
    const { state } = this;
    if (!state.picker) return;
    const { edge, step } = state.picker;
    this.updateEnd();
    const newTime = step === 'date' ? moveToDay(state[edge], picked) : moveToTime(state[edge], picked);
    const endsBeforeStart = edge === 'startTime' ? newTime > state.endTime : newTime < state.startTime;
    if (endsBeforeStart) this.screen.toast(t('WENDURIZHI结束时间不能早于开始时间'));
    else {
      state[edge] = newTime;
      if (edge === 'endTime') this.isEndChosen = true;
    }
    state.picker = step === 'date' ? { edge, step: 'time' } : undefined;
  }
}

/** The span of time that a log is read for, and the dialogs that change it. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { withDay, withTime } from '../../../shell/dates';
import { t } from '../../../shell/i18n';

export type Edge = 'startTime' | 'endTime';

export class LogRange {
  readonly state = observableState({
    startTime: new Date(new Date().setHours(0, 0, 0, 0)),
    endTime: new Date(),
    /** The open dialog: the day first, then the time. */
    picker: undefined as { edge: Edge; step: 'date' | 'time' } | undefined,
  });

  constructor(private readonly screen: Screen) {}

  get unixSeconds(): { from: number; to: number } {
    const { startTime, endTime } = this.state;
    return { from: Math.floor(startTime.getTime() / 1000), to: Math.floor(endTime.getTime() / 1000) };
  }

  openPicker(edge: Edge): void {
    this.state.picker = { edge, step: 'date' };
  }

  dismiss(): void {
    this.state.picker = undefined;
  }

  /** Takes the day, or the hour and minute; all else stays. The time is asked for also after a day that was refused. */
  confirm(picked: Date): void {
    const { state } = this;
    if (!state.picker) return;
    const { edge, step } = state.picker;
    const newTime = (step === 'date' ? withDay : withTime)(state[edge], picked);
    if (edge === 'startTime' ? newTime > state.endTime : newTime < state.startTime)
      this.screen.toast(t('WENDURIZHI结束时间不能早于开始时间'));
    else state[edge] = newTime;
    state.picker = step === 'date' ? { edge, step: 'time' } : undefined;
  }
}

/** The editor for a delay: a command that runs once, a number of days, hours and minutes from now. */
import { observableState } from '../../../navigation/Screen';
import { recordTypes } from '../../kit/schedules/recordCodes';
import { type Duration, formatDelay, jiSuanKaiShiShiJian, parseDuration } from './delay';
import { endpoints, type DingShiRecord } from './record';
import { RecordEditor } from './RecordEditor';

/** Changes the delay whose fields are in the route parameters. Without them, creates a delay. */
export class DelayEditor extends RecordEditor<DingShiRecord> {
  protected readonly changeEvents = ['refYanShiShiList', 'refYanShiGeShuList'] as const;
  private readonly storedDuration = parseDuration(this.params);
  readonly state = observableState({
    duration: this.storedDuration,
    ...jiSuanKaiShiShiJian(this.storedDuration),
    /** The id of the command to run. */
    zhiXingCommandBusinessid: this.params.zhiXingCommandBusinessid ?? '',
  });

  /**
   * Runs when the user turns a wheel. The delay starts at this moment, not when the user saves it, unless it is over by
   * then.
   */
  readonly onWheelChange = (wheel: keyof Duration, value: number): void => {
    const duration = { ...this.state.duration, [wheel]: value };
    Object.assign(this.state, { duration }, jiSuanKaiShiShiJian(duration));
  };

  /** Saves the delay. */
  async saveDingShi(): Promise<void> {
    const { state } = this;
    const { duration, zhiXingCommandBusinessid } = state;
    if (!this.validateCommand(zhiXingCommandBusinessid)) return;
    const isOver = state.zhiXingTime.getTime() <= Date.now();
    if (isOver) Object.assign(state, jiSuanKaiShiShiJian(duration));
    const values = { type: recordTypes.delay, zhiXingCommandBusinessid };
    await this.saveAndClose(
      { load: endpoints.getDelays, create: endpoints.createDelay, update: endpoints.updateDelay },
      values,
      formatDelay(duration, state),
    );
  }
}

/**
 * Edits a copy of one alarm. Saving passes the changed fields to `AlarmList`, which adds them to the last reported
 * alarm and sends it.
 */
import { Screen, observableState } from '../../../navigation/Screen';
import { ClockLink } from '../ClockLink';
import { type Alarm, parseAlarm, type AlarmRecord, toAlarmRecord } from './alarm';

export interface AlarmEditorParams {
  macAddress: string;
  data: AlarmRecord;
  save: (changes: Partial<Alarm>) => void;
}

export class AlarmEditor extends Screen<AlarmEditorParams> {
  private readonly initialAlarm = parseAlarm(this.params.data)!;
  readonly state = observableState({ alarm: this.initialAlarm });
  private readonly link = new ClockLink(this, this.params.macAddress!);
  /**
   * The changes that the user has saved last. While disconnected, they wait for a connection. If the user saves several
   * times meanwhile, only the last changes are sent, and only once.
   */
  private pendingChanges?: Partial<Alarm>;

  protected override onOpen() {
    this.setHeaderAction(() => this.save(), 'handleCustomButtonPress');
    // The pickers send this event with the changed alarm.
    this.listen('refAlarmChongFu', record => this.changeAlarm({ ...parseAlarm(record) }));
  }

  changeAlarm(changes: Partial<Alarm>) {
    this.state.alarm = { ...this.state.alarm, ...changes };
  }

  openDayPicker() {
    this.navigation.navigate('SheBeiCaoZuoIndexWeatherAlarmChongFuXuanZeScreen', {
      data: toAlarmRecord(this.state.alarm),
    });
  }

  openBellPicker() {
    this.navigation.navigate('SheBeiCaoZuoIndexWeatherAlarmLingShengXuanZeScreen', {
      data: toAlarmRecord(this.state.alarm),
    });
  }

  private save() {
    this.pendingChanges = this.findChanges();
    if (!this.pendingChanges) return this.navigation.close();
    this.link.broker.sendWhenConnected(() => {
      const changes = this.pendingChanges;
      // If the user has saved several times while disconnected, an earlier callback has already passed them on.
      if (!changes || !this.isOpen) return;
      this.params.save!(changes);
      this.pendingChanges = undefined;
      this.navigation.close();
    });
  }

  /** Returns the fields to save, or `undefined` if there are none. Saving a change also turns on the alarm. */
  private findChanges(): Partial<Alarm> | undefined {
    const { initialAlarm } = this;
    const { alarm } = this.state;
    const names = Object.keys(alarm) as (keyof Alarm)[];
    // Compare texts, because `unknownFields` is a list, and the pickers return a copy of it.
    const changedNames = names.filter(name => String(alarm[name]) !== String(initialAlarm[name]));
    if (!changedNames.length) return undefined;
    const changes: Partial<Alarm> = Object.fromEntries(changedNames.map(name => [name, alarm[name]]));
    // Always save hour and minute together. Otherwise, if another phone has changed the alarm meanwhile, its hour could
    // be combined with the minute from this phone.
    const isTimeChanged = changedNames.includes('hour') || changedNames.includes('minute');
    const time = isTimeChanged ? { hour: alarm.hour, minute: alarm.minute } : {};
    return { ...changes, ...time, enabled: 1 };
  }
}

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
  /** Runs when the user taps Save in the header. */
  handleCustomButtonPress: () => void;
}

export class AlarmEditor extends Screen<AlarmEditorParams> {
  private readonly initialAlarm = parseAlarm(this.params.data)!;
  readonly state = observableState({ alarm: this.initialAlarm });
  private readonly link = new ClockLink(this, this.params.macAddress!);
  /**
   * The changes of the latest save. If the user saves several times while disconnected, only these are sent, and only
   * once.
   */
  private pendingChanges?: Partial<Alarm>;

  protected override onOpen() {
    this.navigation.setParams({ handleCustomButtonPress: () => this.save() });
    // The pickers send this event with the changed alarm.
    this.listen('refAlarmChongFu', record => this.changeAlarm({ ...parseAlarm(record) }));
  }

  changeAlarm(fields: Partial<Alarm>) {
    this.state.alarm = { ...this.state.alarm, ...fields };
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
    const initialValues = Object.values(this.initialAlarm).map(String);
    const changes = Object.entries(this.state.alarm).filter(
      ([, value], position) => String(value) !== initialValues[position],
    );
    // Always save hour and minute together. Otherwise, if another phone has changed the alarm meanwhile, its hour could
    // be combined with the minute from this phone.
    const { hour, minute } = this.state.alarm;
    const time = changes.some(([name]) => name === 'hour' || name === 'minute') ? { hour, minute } : {};
    this.pendingChanges = changes.length ? { ...Object.fromEntries(changes), ...time, enabled: 1 } : undefined;
    if (!this.pendingChanges) return this.navigation.close();
    this.link.deviceLink.sendCommand(() => {
      if (!this.pendingChanges || !this.isOpen) return;
      this.params.save!(this.pendingChanges);
      this.pendingChanges = undefined;
      this.navigation.close();
    });
  }
}
